import { ChannelType, CmdType } from '@/api/schema/gen/im/v1/im_pb';
import type { Chats } from './chats';

/** Changes how a user sees a whole conversation. The other users in the chat don't notice. */
export class Conversations {
  constructor(private readonly chats: Chats) {}

  /** Clears the history up to the message with the sequence number `upTo`. */
  clearHistory(uid: string, channelId: string, upTo: number): void {
    const { clearedTo } = this.chats.views.of(uid, channelId);
    const latest = Math.min(upTo, this.newestSeq(uid, channelId));
    this.chats.views.change(uid, channelId, { clearedTo: Math.max(clearedTo, latest) });
  }

  /** Marks all messages as read, also on the user's other devices. */
  clearUnread(uid: string, channelId: string): void {
    const { views, groups, commands } = this.chats;
    const readTo = this.newestSeq(uid, channelId);
    if (views.of(uid, channelId).readTo !== readTo) views.change(uid, channelId, { readTo });
    const channel_type = groups.get(channelId) ? ChannelType.ChannelTypeGroup : ChannelType.ChannelTypePerson;
    commands.send(uid, CmdType.UnreadClear, { channel_id: channelId, channel_type });
  }

  /** Hides the conversation from the list until the next message. */
  remove(uid: string, channelId: string): void {
    const newest = this.newestSeq(uid, channelId);
    this.chats.views.change(uid, channelId, { removedAt: newest, readTo: newest });
  }

  private newestSeq(uid: string, channelId: string): number {
    return this.chats.log.messagesIn(this.chats.roomOf(uid, channelId)).length;
  }
}
