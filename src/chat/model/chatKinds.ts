import type { TextKey } from '@/app/texts/texts';
import { ChannelType } from '@/im/client/store/records';
import * as contents from '@/im/contents';

/** What tells the kinds of chats apart; all else is the same. */
export interface ChatKind {
  channelType: number;
  /** The types of content that have a bubble here. */
  shows: ReadonlySet<number>;
  /** Whether somebody who may not write to others can't write here either. */
  checksBan: boolean;
  /** One other person is there, with a page of his own, an alias, and marks of what he has read. */
  hasPartner: boolean;
  keepsDraft: boolean;
  /** In the empty text field. */
  hint: TextKey;
  /** Each text is a question that the server answers. */
  isAnswered?: boolean;
  /** For a chat that isn't named after whoever is in it. */
  title?: TextKey;
}

const everywhere = [contents.TextContent, contents.ImageContent, contents.VideoContent];
const typesOf = (kinds: readonly { type: number }[]) => new Set(kinds.map(({ type }) => type));

export const personChat: ChatKind = {
  channelType: ChannelType.person,
  shows: typesOf([
    ...everywhere,
    contents.EmojiContent,
    contents.VoiceContent,
    contents.LocationContent,
    contents.FlameContent,
    contents.AlbumApplyContent,
    contents.AlbumUnlockedContent,
    contents.ContactContent,
    contents.SharePostContent,
    contents.ShareUserContent,
    contents.ShareClubContent,
    contents.ExchangeContent,
  ]),
  checksBan: true,
  hasPartner: true,
  keepsDraft: true,
  hint: 'chatInputHint',
};

export const groupChat: ChatKind = {
  channelType: ChannelType.group,
  shows: typesOf([...everywhere, contents.OperationContent]),
  checksBan: true,
  hasPartner: false,
  keepsDraft: true,
  hint: 'chatInputHint',
};

export const supportChat: ChatKind = {
  ...groupChat,
  channelType: ChannelType.person,
  checksBan: false,
  keepsDraft: false,
  hint: 'supportInputHint',
  isAnswered: true,
  title: 'liveSupport',
};
