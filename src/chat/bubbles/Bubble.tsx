import type { ComponentType } from 'react';
import { t } from '@/app/texts/texts';
import type { MessageRecord } from '@/im/client/store/records';
import type { MessageContent } from '@/im/contents';
import type { ChatModel } from '../model/ChatModel';
import { AlbumRequestBubble, AlbumUnlockedBubble } from './AlbumBubbles';
import styles from './Bubble.module.css';
import type { BubbleProps } from './BubbleProps';
import { ContactCardBubble, LocationBubble, OperationBubble } from './CardBubbles';
import { ImageBubble, VideoBubble, VoiceBubble } from './MediaBubbles';
import { SharedPlaceBubble, SharedPostBubble, SharedUserBubble } from './SharedBubbles';
import { SnapBubble } from './SnapBubble';
import { SwapBubble } from './SwapBubble';
import { EmojiBubble, TextBubble } from './TextBubbles';

const bubbles: { [Type in MessageContent['type']]?: ComponentType<BubbleProps<Type>> } = {
  11: TextBubble,
  12: EmojiBubble,
  13: ImageBubble,
  14: VoiceBubble,
  15: VideoBubble,
  16: LocationBubble,
  17: SnapBubble,
  18: AlbumRequestBubble,
  19: AlbumUnlockedBubble,
  20: ContactCardBubble,
  21: OperationBubble,
  23: SharedPostBubble,
  24: SharedUserBubble,
  25: SharedPlaceBubble,
  26: SwapBubble,
};

interface AnyBubbleProps {
  chat: ChatModel;
  message: MessageRecord;
}

/** What a message says, drawn by its kind. */
export function Bubble({ chat, message }: AnyBubbleProps) {
  const { body } = message;
  // Each kind's view takes that kind's content.
  const View = bubbles[body.type] as ComponentType<AnyBubbleProps & { content: unknown; isMine: boolean }>;
  if (!View || !chat.kind.shows.has(body.type))
    return <span className={styles.unsupported}>{`[${t('unsupportedMessage')}]`}</span>;
  return <View chat={chat} message={message} content={body} isMine={chat.isMine(message)} />;
}
