/*
 * Draws photo, video and voice messages. Photos and videos take the same path: one object with the
 * file's path, URL and expiry goes both to the button, which decides whether a tap is possible,
 * and to the picture inside it. A tap opens the chat's viewer, and a ring covers the picture while
 * the message is being sent. Voice messages use a shared player instead, which knows the one
 * message that is playing.
 */
import { observer } from 'mobx-react-lite';
import { useEffect } from 'react';
import { useServices } from '@/app/services';
import { t } from '@/app/texts/texts';
import type { ImageContent, VideoContent, VoiceContent } from '@/im/contents';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage } from '@/ui_kit/images/AppImage';
import { chatPhotoSize } from '@/ui_kit/images/chatPhotoSize';
import { Icon } from '@/ui_kit/images/Icon';
import { w } from '@/ui_kit/layout/units';
import { isMediaExpired, isPhotoExpired } from '../model/mediaExpiry';
import { openChatViewer } from '../viewer/openChatViewer';
import { useVoicePlayer } from '../voice/VoicePlayer';
import type { BubbleProps } from './BubbleProps';
import { ChatPicture, PictureButton } from './ChatPicture';
import styles from './MediaBubbles.module.css';
import { UploadRing } from './UploadRing';

export const ImageBubble = observer(function ImageBubble({
  chat,
  message,
  content,
}: BubbleProps<ImageContent>) {
  const services = useServices();
  const { coverLocalPath, localPath, url } = content;
  // A local cover is preferred to the local photo, and the URL is used if both paths are empty.
  // The button and the picture must get the same values, or an expired photo could look available
  // but not react to taps.
  const photo = { localPath: coverLocalPath || localPath, url, isExpired: isPhotoExpired(message) };
  return (
    <PictureButton
      media={photo}
      label={t('image')}
      onTap={() => void openChatViewer(services, chat, message)}
    >
      <ChatPicture {...photo} {...chatPhotoSize(content)} />
      <UploadRing message={message} />
    </PictureButton>
  );
});

export const VideoBubble = observer(function VideoBubble({
  chat,
  message,
  content,
}: BubbleProps<VideoContent>) {
  const services = useServices();
  // Only the cover is described here, not the video file. Its expiry follows from the time of the
  // message.
  const cover = {
    localPath: content.coverLocalPath,
    url: content.coverUrl,
    isExpired: isMediaExpired(message.timestamp),
  };
  const size = chatPhotoSize({ width: content.coverWidth, height: content.coverHeight });
  return (
    <PictureButton
      media={cover}
      label={t('video')}
      onTap={() => void openChatViewer(services, chat, message)}
    >
      <ChatPicture {...cover} {...size} />
      <AppImage
        source="asset"
        path="assets/images/button_video_play_55.svg"
        width={25}
        className={styles.play}
      />
      <UploadRing message={message} />
    </PictureButton>
  );
});

export const VoiceBubble = observer(function VoiceBubble({
  message,
  content,
  isMine,
}: BubbleProps<VoiceContent>) {
  const { timeTrad: seconds } = content;
  const player = useVoicePlayer();
  // The player holds the number of a single message, so when another one starts, this bubble stops
  // showing its animation.
  const isPlaying = player.playing === message.clientMsgNo;
  // Runs when the bubble appears and again if the player or the message changes. `void` drops the
  // promise, because React would take a returned value for a cleanup function.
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
      <span style={{ width: w(extraWidth(seconds)) }} />
    </Pressable>
  );
});

/** In units of 1/375 of the screen width. Widths for durations in between are interpolated. */
const EXTRA_WIDTHS = [
  { seconds: 1, width: 32 },
  { seconds: 10, width: 80 },
  { seconds: 30, width: 120 },
  { seconds: 60, width: 150 },
];

/** Returns the extra width for the bubble of a voice message. Longer messages have wider bubbles. */
function extraWidth(seconds: number): number {
  // Finds the first step that isn't shorter than the message. For 20 seconds that is the step at
  // 30, with index 2.
  const next = EXTRA_WIDTHS.findIndex((step) => seconds <= step.seconds);
  // Messages over 60 seconds match no step and get the largest width, 150. This has to be checked
  // before the index is used.
  if (next < 0) return EXTRA_WIDTHS.at(-1)!.width;
  // Messages of up to 1 second get 32. There is no earlier step to interpolate from.
  if (next === 0) return EXTRA_WIDTHS[0]!.width;
  const [from, to] = [EXTRA_WIDTHS[next - 1]!, EXTRA_WIDTHS[next]!];
  // For 20 seconds, between the steps at 10 and 30, the progress is 0.5, which gives 80 + 0.5 * 40
  // = 100. At exactly 10 seconds the progress is 1, so the width is 80 and there is no jump
  // between steps.
  const progress = (seconds - from.seconds) / (to.seconds - from.seconds);
  return from.width + progress * (to.width - from.width);
}
