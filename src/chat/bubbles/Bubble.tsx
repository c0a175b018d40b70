import type { ComponentType } from 'react';
import { t } from '@/app/texts/texts';
import type { MessageRecord } from '@/im/client/store/records';
import * as contents from '@/im/contents';
import { inReadersLanguage } from '@/im/service/inReadersLanguage';
import type { ChatModel } from '../model/ChatModel';
import { AlbumRequestBubble, AlbumUnlockedBubble } from './AlbumBubbles';
import styles from './Bubble.module.css';
import type { BubbleProps } from './BubbleProps';
import { ContactCardBubble, LocationBubble } from './CardBubbles';
import { ImageBubble, VideoBubble, VoiceBubble } from './MediaBubbles';
import { SharedPlaceBubble, SharedPostBubble, SharedUserBubble } from './SharedBubbles';
import { SnapBubble } from './SnapBubble';
import { SwapBubble } from './SwapBubble';
import { EmojiBubble, TextBubble } from './TextBubbles';

type View<Type extends contents.ContentType> = ComponentType<BubbleProps<Type>>;

/** Among two, everything can be said; in groups and to the customer service, some of it. */
interface Views<Type extends contents.ContentType> {
  amongTwo?: View<Type>;
  inGroups?: View<Type>;
}

const everywhere = <Type extends contents.ContentType>(view: View<Type>): Views<Type> => ({
  amongTwo: view,
  inGroups: view,
});

const bubbles: { [Type in contents.ContentType]: Views<Type> } = {
  [contents.TextContent.type]: everywhere(TextBubble),
  [contents.EmojiContent.type]: { amongTwo: EmojiBubble },
  [contents.ImageContent.type]: everywhere(ImageBubble),
  [contents.VoiceContent.type]: { amongTwo: VoiceBubble },
  [contents.VideoContent.type]: everywhere(VideoBubble),
  [contents.LocationContent.type]: { amongTwo: LocationBubble },
  [contents.FlameContent.type]: { amongTwo: SnapBubble },
  [contents.AlbumApplyContent.type]: { amongTwo: AlbumRequestBubble },
  [contents.AlbumUnlockedContent.type]: { amongTwo: AlbumUnlockedBubble },
  [contents.ContactContent.type]: { amongTwo: ContactCardBubble },
  [contents.SharePostContent.type]: { amongTwo: SharedPostBubble },
  [contents.ShareUserContent.type]: { amongTwo: SharedUserBubble },
  [contents.ShareClubContent.type]: { amongTwo: SharedPlaceBubble },
  [contents.ExchangeContent.type]: { amongTwo: SwapBubble },
  // These stand alone, in place of a row.
  [contents.OperationContent.type]: {},
  [contents.SysTextContent.type]: {},
  [contents.CmdContent.type]: {},
  [contents.BasicTextContent.type]: {},
  [contents.BasicImageContent.type]: {},
  [contents.BasicVoiceContent.type]: {},
  [contents.BasicVideoContent.type]: {},
  [contents.BasicCardContent.type]: {},
  [contents.UnknownContent.type]: {},
};

interface AnyBubbleProps {
  chat: ChatModel;
  message: MessageRecord;
}

/** What a message says, drawn by its kind. */
export function Bubble({ chat, message }: AnyBubbleProps) {
  const body = inReadersLanguage(message.body);
  const { amongTwo, inGroups } = bubbles[body.type];
  // Each kind's view takes that kind's content.
  const View = (chat.kind.hasPartner ? amongTwo : inGroups) as ComponentType<
    AnyBubbleProps & { content: unknown; isMine: boolean }
  >;
  if (!View) return <span className={styles.unsupported}>{`[${t('unsupportedMessage')}]`}</span>;
  return <View chat={chat} message={message} content={body} isMine={chat.authors.isMine(message)} />;
}
