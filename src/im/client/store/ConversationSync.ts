import type { ConversationInfo, MessageInfo } from '@/api/schema/gen/im/v1/im_pb';
import type { ChannelDao } from './ChannelDao';
import type { ConversationDao } from './ConversationDao';
import { Arrivals, type Inbox } from './Inbox';
import type { MessageDao } from './MessageDao';
import { mergeConversation } from './mergeConversation';
import { messageFromServer } from './messageFromServer';
import type { PackedHistories } from './PackedHistories';
import { type ChannelRecord, type ConversationRecord, type MessageRecord, parentOf } from './records';
import type { SyncProgress } from './SyncProgress';
import { conversationColumns } from './tables';
import { isUnread } from './unreadCount';

/**
 * Stores the server's replies to conversation syncs. A reply contains the chats that have changed since the
 * last sync, with their new messages. The first reply contains all chats with their latest messages.
 */
export class ConversationSync {
  constructor(
    private readonly uid: string,
    private readonly inbox: Inbox,
    private readonly messages: MessageDao,
    private readonly conversations: ConversationDao,
    private readonly channels: ChannelDao,
    private readonly packed: PackedHistories,
    private readonly progress: SyncProgress,
  ) {}

  save(infos: readonly ConversationInfo[], syncKey: string): Arrivals {
    const arrivals = new Arrivals();
    const isFirstSync = !this.progress.isFirstSyncDone();
    // An empty database has replaced a damaged one since the request. The reply lacks the messages that were
    // in the damaged database, because `syncKey` told the server that the phone had them.
    if (isFirstSync && syncKey !== '') throw new Error('The database was replaced during the sync');
    arrivals.isBeforeSync = isFirstSync;
    for (const info of infos) {
      const isEmpty = this.applyClearing(info, arrivals);
      if (!isEmpty) this.saveConversation(info, isFirstSync, arrivals);
      this.progress.save(info);
    }
    this.progress.markFirstSyncDone();
    arrivals.conversations = infos.flatMap((info) => this.conversations.getItem(info) ?? []);
    return arrivals;
  }

  /**
   * Hides the messages that the user has cleared on another device. Returns true if the server has no newer
   * messages in this chat.
   */
  private applyClearing(info: ConversationInfo, arrivals: Arrivals): boolean {
    const clearedTo = Number(info.offsetMsgSeq);
    if (clearedTo === 0) return false;
    this.inbox.unpackHistory(info);
    const hasChanged = this.messages.hideUpTo(info, clearedTo);
    if (hasChanged) {
      const { channelId, channelType } = info;
      arrivals.cleared.push({ channelId, channelType });
      this.conversations.clearUnreadUpTo(info, clearedTo);
    }
    const isEmpty = clearedTo >= info.lastMsgSeq;
    if (isEmpty && hasChanged) {
      // Unsent messages aren't cleared, and neither are messages that have arrived since the server's reply.
      const hasOtherMessages = this.messages.newest(info) !== undefined;
      if (hasOtherMessages) this.conversations.refreshLastMessage(info);
      else this.conversations.delete(info);
    }
    return isEmpty;
  }

  private saveConversation(info: ConversationInfo, isFirstSync: boolean, arrivals: Arrivals): void {
    // `saveMessages` appends this chat's new messages to those of the earlier chats.
    const earlierCount = arrivals.messages.length;
    const messages = this.inbox.saveMessages(isFirstSync ? this.packHistory(info) : info.messages, arrivals);
    const newMessages = arrivals.messages.slice(earlierCount);
    const newUnread = newMessages.filter((message) => isUnread(message, this.uid));
    // The number of new unread messages is unknown in the first sync, and whenever the server's reply leaves
    // out messages.
    const isUnreadKnown = !isFirstSync && this.progress.hasAllMessagesUpTo(info);
    this.mergeIntoStored(info, messages, isUnreadKnown ? newUnread.length : undefined);
    arrivals.channels.push(...this.saveSettings(info));
  }

  /** Packs the chat's history for later. Returns only the last visible message, which the chat list shows. */
  private packHistory(info: ConversationInfo): MessageInfo[] {
    if (info.messages.length > 1) this.packed.add(info, info.messages);
    const last = [...info.messages]
      .sort((one, other) => Number(other.messageSeq - one.messageSeq))
      .find((message) => !messageFromServer(message, this.uid).isDeleted);
    return last ? [last] : [];
  }

  private mergeIntoStored(
    info: ConversationInfo,
    messages: readonly MessageRecord[],
    newUnread: number | undefined,
  ): void {
    const incoming = toRecord(info, messages);
    const stored = this.conversations.get(info);
    const merged = stored
      ? mergeConversation(incoming, stored, {
          inReply: newUnread,
          afterReply: this.conversations.countUnreadAfter(info, stored),
        })
      : incoming;
    this.conversations.save({ ...merged, lastClientMsgNo: this.findLastShown(merged) });
  }

  /**
   * Returns the `clientMsgNo` of the message to show in the chat list: the newest one on this phone, unless the
   * server knows a newer message and its reply doesn't contain it.
   */
  private findLastShown(conversation: ConversationRecord): string {
    const { lastClientMsgNo } = conversation;
    const newest = this.messages.newest(conversation);
    const isUnsent = newest?.messageSeq === 0;
    const isLastStored = () => this.messages.byClientMsgNo(lastClientMsgNo) !== undefined;
    return newest && (isUnsent || isLastStored()) ? newest.clientMsgNo : lastClientMsgNo;
  }

  /** Stores whether the chat is muted and pinned. Returns the channel if these settings have changed. */
  private saveSettings(info: ConversationInfo): ChannelRecord[] {
    const { channelId, channelType, mute, stick: top } = info;
    const stored = this.channels.get(info);
    if (stored?.mute === mute && stored.top === top) return [];
    return [this.channels.save({ channelId, channelType, mute, top })];
  }
}

/** `messages` contains the conversation's messages from the same reply. */
function toRecord(info: ConversationInfo, messages: readonly MessageRecord[]): ConversationRecord {
  const last = messages.findLast((message) => !message.isDeleted);
  return {
    ...conversationColumns.empty,
    ...parentOf(info),
    channelId: info.channelId,
    channelType: info.channelType,
    lastClientMsgNo: last?.clientMsgNo ?? info.lastClientMsgNo,
    lastMsgTimestamp: last?.timestamp ?? Number(info.timestamp),
    lastMsgSeq: last?.messageSeq ?? info.lastMsgSeq,
    unreadCount: info.unread,
    version: Number(info.version),
  };
}
