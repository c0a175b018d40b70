/*
 * A button that switches the sound of a `Playback` and counts as pressed while the sound is on.
 */
import { observer } from 'mobx-react-lite';
import { t } from '@/app/texts/texts';
import { Pressable } from '../buttons/Pressable';
import { AppImage } from '../images/AppImage';
import type { Playback } from './Playback';

export const MuteButton = observer(function MuteButton({ playback }: { playback: Playback }) {
  // `toggleMute` works without its object because `Playback` binds its methods (`autoBind`).
  const { isMuted, toggleMute } = playback;
  return (
    <Pressable label={t('sound')} aria-pressed={!isMuted} onClick={toggleMute}>
      <AppImage source="asset" path={`assets/images/video_mute_${isMuted}_44.svg`} width={44} />
    </Pressable>
  );
});
