import type { TextKey } from '@/app/texts/texts';
import { ChannelType } from '@/im/client/store/records';

/** The differences between chats with a person, a group and customer service. */
export interface ChatKind {
  channelType: number;
  /** Whether a ban prevents the user from writing here. Banned users can still write to customer service. */
  checksBan: boolean;
  /** Whether the chat has a partner: one other person with a profile page, an alias and read receipts. */
  hasPartner: boolean;
  /** Placeholder of the text field. */
  hint: TextKey;
  /** A fixed title, for chats that aren't named after a person or group. */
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
  channelType: ChannelType.person,
  checksBan: false,
  hasPartner: false,
  hint: 'supportInputHint',
  title: 'liveSupport',
};
