import type { TextKey } from '@/app/texts/texts';
import { ChannelType } from '@/im/client/store/records';

/** What tells the kinds of chats apart; all else is the same. */
export interface ChatKind {
  channelType: number;
  /** Whether somebody who may not write to others can't write here either. */
  checksBan: boolean;
  /** One other person is there, with a page of his own, an alias, and marks of what he has read. */
  hasPartner: boolean;
  /** In the empty text field. */
  hint: TextKey;
  /** For a chat that isn't named after whoever is in it. */
  title?: TextKey;
}

export const personChat: ChatKind = {
  channelType: ChannelType.person,
  checksBan: true,
  hasPartner: true,
  hint: 'chatInputHint',
};

export const groupChat: ChatKind = {
  channelType: ChannelType.group,
  checksBan: true,
  hasPartner: false,
  hint: 'chatInputHint',
};

export const supportChat: ChatKind = {
  ...groupChat,
  channelType: ChannelType.person,
  checksBan: false,
  hint: 'supportInputHint',
  title: 'liveSupport',
};
