import { observer } from 'mobx-react-lite';
import { navigator } from '@/app/navigation/Navigator';
import { t } from '@/app/texts/texts';
import { AppImage } from '../images/AppImage';
import { Pressable } from './Pressable';

/** A back button with a background, for pages with a picture at the top. */
export const RoundBackButton = observer(function RoundBackButton(props: { onClick?: () => void }) {
  return (
    <Pressable label={t('back')} onClick={props.onClick ?? (() => navigator.back())}>
      <AppImage source="asset" path="assets/images/button_back_bg_44.svg" width={44} height={44} />
    </Pressable>
  );
});
