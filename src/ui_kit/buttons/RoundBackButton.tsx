import { navigator } from '@/app/navigation/Navigator';
import { AppImage } from '../images/AppImage';
import { Pressable } from './Pressable';

/** The way back on a page whose top is a picture. */
export function RoundBackButton({ onClick }: { onClick?: () => void }) {
  return (
    <Pressable label="Back" onClick={onClick ?? (() => navigator.back())}>
      <AppImage source="asset" path="assets/images/button_back_bg_44.png" width={44} height={44} />
    </Pressable>
  );
}
