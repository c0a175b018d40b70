/*
 * Chooses the component that draws a message in a chat. The body is localized first, then its type
 * selects a component from a table, which receives the chat, the message, the localized content
 * and whether the user sent it. A placeholder appears instead if the table has no component for
 * the type, or if the chat has no partner and the type isn't among the few that such chats
 * support.
 */
import type { ComponentType } from 'react';
import { t } from '@/app/texts/texts';
import type { MessageRecord } from '@/im/client/store/records';
import * as contents from '@/im/contents';
import { localizeContent } from '@/im/service/localizeContent';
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

/**
 * Ties a component to the content of one type, so that the type checker can compare each table
 * entry with its key. The table must name every content type, so a new type doesn't compile until
 * it gets a component or an explicit `undefined`.
 */
type ContentView<Type extends contents.ContentType> = ComponentType<
  BubbleProps<contents.ContentOfType<Type>>
>;

/** The component for each type of content. Types without a component are shown as "unsupported message". */
const contentViews: { [Type in contents.ContentType]: ContentView<Type> | undefined } = {
  [contents.TextContent.type]: TextBubble,
  [contents.EmojiContent.type]: EmojiBubble,
  [contents.ImageContent.type]: ImageBubble,
  [contents.VoiceContent.type]: VoiceBubble,
  [contents.VideoContent.type]: VideoBubble,
  [contents.LocationContent.type]: LocationBubble,
  [contents.FlameContent.type]: SnapBubble,
  [contents.AlbumApplyContent.type]: AlbumRequestBubble,
  [contents.AlbumUnlockedContent.type]: AlbumUnlockedBubble,
  [contents.ContactContent.type]: ContactCardBubble,
  [contents.SharePostContent.type]: SharedPostBubble,
  [contents.ShareUserContent.type]: SharedUserBubble,
  [contents.ShareClubContent.type]: SharedPlaceBubble,
  [contents.ExchangeContent.type]: SwapBubble,
  // `MessageRow` renders system texts and operation cards itself, without a bubble.
  [contents.SysTextContent.type]: undefined,
  [contents.OperationContent.type]: undefined,
  [contents.CmdContent.type]: undefined,
  [contents.BasicTextContent.type]: undefined,
  [contents.BasicImageContent.type]: undefined,
  [contents.BasicVoiceContent.type]: undefined,
  [contents.BasicVideoContent.type]: undefined,
  [contents.BasicCardContent.type]: undefined,
  [contents.UnknownContent.type]: undefined,
};

/** Group and support chats support only these types. */
const groupContentTypes = new Set<contents.ContentType>([
  contents.TextContent.type,
  contents.ImageContent.type,
  contents.VideoContent.type,
]);

/**
 * Messages that `MessageRow` draws itself mustn't be passed here, because they would appear as
 * unsupported.
 */
export function Bubble({ chat, message }: { chat: ChatModel; message: MessageRecord }) {
  const body = localizeContent(message.body);
  // A voice message, for example, has a component, but in a chat without a partner it still
  // becomes the placeholder.
  const isSupported = chat.kind.hasPartner || groupContentTypes.has(body.type);
  // TypeScript can't infer that the component and the content belong to the same message type.
  const View = contentViews[body.type] as ComponentType<BubbleProps<contents.MessageContent>> | undefined;
  if (!View || !isSupported)
    return <span className={styles.unsupported}>{`[${t('unsupportedMessage')}]`}</span>;
  // `content` is the localized body, while `message.body` is still the stored one, so views should
  // take what they display from `content`.
  return <View chat={chat} message={message} content={body} isMine={chat.authors.isMine(message)} />;
}
