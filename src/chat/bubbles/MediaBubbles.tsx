import { observer } from 'mobx-react-lite';
import { useEffect } from 'react';
import { useServices } from '@/app/services';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage } from '@/ui_kit/images/AppImage';
import { chatPhotoSize } from '@/ui_kit/images/chatPhotoSize';
import { Icon } from '@/ui_kit/images/Icon';
import { w } from '@/ui_kit/layout/units';
import { isMediaExpired, isPhotoExpired } from '../model/mediaExpiry';
import { openChatViewer } from '../viewer/openChatViewer';
import { useVoicePlayer } from '../voice/VoicePlayer';
import type { BubbleProps } from './BubbleProps';
import { ChatPicture, PictureFrame } from './ChatPicture';
import styles from './MediaBubbles.module.css';
import { UploadRing } from './UploadRing';

export const ImageBubble = observer(function ImageBubble({ chat, message, content }: BubbleProps<13>) {
  const services = useServices();
  const { coverLocalPath, localPath, url } = content;
  const photo = { local: coverLocalPath || localPath, url, isExpired: isPhotoExpired(message) };
  return (
    <PictureFrame media={photo} label={t('image')} onTap={() => void openChatViewer(services, chat, message)}>
      <ChatPicture {...photo} {...chatPhotoSize(content)} />
      <UploadRing message={message} />
    </PictureFrame>
  );
});

export const VideoBubble = observer(function VideoBubble({ chat, message, content }: BubbleProps<15>) {
  const services = useServices();
  const { coverLocalPath: local, coverUrl: url, coverWidth: width, coverHeight: height } = content;
  const cover = { local, url, isExpired: isMediaExpired(message.timestamp) };
  return (
    <PictureFrame media={cover} label={t('video')} onTap={() => void openChatViewer(services, chat, message)}>
      <ChatPicture {...cover} {...chatPhotoSize({ width, height })} />
      <AppImage
        source="asset"
        path="assets/images/button_video_play_55.svg"
        width={25}
        className={styles.play}
      />
      <UploadRing message={message} />
    </PictureFrame>
  );
});

/** A tap plays it, another one stops it. */
export const VoiceBubble = observer(function VoiceBubble({ message, content, isMine }: BubbleProps<14>) {
  const { timeTrad: seconds } = content;
  const player = useVoicePlayer();
  const isPlaying = player.playing === message.clientMsgNo;
  useEffect(() => void player.prepare(message), [player, message]);
  return (
    <Pressable
      className={styles.voice}
      data-mine={isMine}
      label={`${t('voice')} ${seconds}''`}
      aria-pressed={isPlaying}
      onClick={() => void player.toggle(message)}
    >
      <span className={styles.waves} data-playing={isPlaying}>
        {[1, 2, 3].map((frame) => (
          <Icon
            key={frame}
            name={`assets/images/play_voice_${isMine ? 'me' : 'he'}_${frame}.svg`}
            width={12}
            height={16}
          />
        ))}
      </span>
      {`${seconds}''`}
      <span style={{ width: w(roomOf(seconds)) }} />
    </Pressable>
  );
});

/** The longer it lasts, the longer it looks; the first seconds count most. */
function roomOf(seconds: number): number {
  const [from, to, least, most] =
    seconds <= 10 ? [1, 10, 32, 80] : seconds <= 30 ? [10, 30, 80, 120] : [30, 60, 120, 150];
  const share = Math.min(Math.max((seconds - from) / (to - from), 0), 1);
  return least + share * (most - least);
}
