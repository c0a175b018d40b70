import type { ConversationInfo, MessageInfo } from '@/api/schema/gen/im/v1/im_pb';
import { CmdContent } from '@/im/contents';
import { MessageFlag, type RecvPacket } from '../wire/packets';
import type { ChannelDao } from './ChannelDao';
import { type ConversationDao, parentOf } from './ConversationDao';
import type { MessageDao } from './MessageDao';
import { mergeConversation } from './mergeConversation';
import { extraFromServer, hasExtra, messageFromPacket, messageFromServer } from './messageFromServer';
import type { PackedHistories } from './PackedHistories';
import {
  type ChannelKey,
  type ChannelRecord,
  ChannelType,
  type ConversationItem,
  type ConversationRecord,
  type ExtraChange,
  type MessageRecord,
} from './records';
import { conversationColumns } from './tables';

/** What a batch of messages or conversations from the server has changed. */
export class Arrivals {
  /** Whether the batch is the first sync on this phone, or has arrived before the first sync. */
  isBeforeSync = false;
  /** New visible messages, oldest first. */
  readonly messages: MessageRecord[] = [];
  /** The user's own messages that the phone had marked as unsent, although the server has them. */
  readonly accepted: MessageRecord[] = [];
  /** Commands, each with the newest row in the database when it arrived. */
  readonly commands: { message: MessageRecord; newestRow: number }[] = [];
  /** Chats that the user has cleared on another device, completely or up to a message. */
  readonly cleared: ChannelKey[] = [];
  conversations: ConversationItem[] = [];
  readonly channels: ChannelRecord[] = [];
}

/** Stores what the server sends. A message is stored once, even if it arrives both live and in syncs. */
export class Inbox {
  constructor(
    private readonly uid: string,
    private readonly messages: MessageDao,
    private readonly conversations: ConversationDao,
    private readonly channels: ChannelDao,
    private readonly packed: PackedHistories,
  ) {}

  /**
   * Stores a batch of live messages. Returns commands and messages with the no-persist flag without storing
   * them.
   */
  receive(packets: readonly RecvPacket[]): Arrivals {
    const arrivals = new Arrivals();
    arrivals.isBeforeSync = !this.conversations.hasSynced();
    const messages = packets.map((packet) => messageFromPacket(packet, this.uid));
    // If a packed history contains one of the messages, the sync has already counted it as unread.
    for (const channel of channelsOf(messages)) this.unpackHistory(channel);
    for (const message of messages) this.receiveMessage(this.withOrderSeq(message), arrivals);
    arrivals.conversations = this.updateConversations(
      arrivals.messages.filter((message) => message.clientSeq > 0),
    );
    return arrivals;
  }

  private receiveMessage(message: MessageRecord, arrivals: Arrivals): void {
    if (message.type === CmdContent.type) {
      arrivals.commands.push({ message, newestRow: this.messages.newestRow() });
    } else if (!message.isDeleted) {
      const isStored = !(message.flags & MessageFlag.noPersist);
      if (isStored) this.storeMessage(message, arrivals);
      else arrivals.messages.push(message);
    }
  }

  saveConversations(infos: readonly ConversationInfo[]): Arrivals {
    const arrivals = new Arrivals();
    const isFirstSync = !this.conversations.hasSynced();
    arrivals.isBeforeSync = isFirstSync;
    for (const info of infos) {
      const isEmpty = this.applyClearing(info, arrivals);
      if (!isEmpty) this.saveConversation(info, isFirstSync, arrivals);
      this.conversations.saveSyncedSeq(info);
    }
    this.conversations.finishSync();
    arrivals.conversations = infos.flatMap((info) => this.conversations.item(info) ?? []);
    return arrivals;
  }

  /** Stores the chat's packed history. Call this before reading, counting or clearing the chat's messages. */
  unpackHistory(channel: ChannelKey): void {
    const messages = this.packed.take(channel);
    if (messages.length > 0) this.saveMessages(messages, new Arrivals());
  }

  /** Packs the chat's history for later. Returns only the last visible message, which the chat list shows. */
  private packHistory(info: ConversationInfo): MessageInfo[] {
    if (info.messages.length > 1) this.packed.add(info, info.messages);
    const last = [...info.messages]
      .sort((one, other) => Number(other.messageSeq - one.messageSeq))
      .find((message) => !messageFromServer(message, this.uid).isDeleted);
    return last ? [last] : [];
  }

  /**
   * Hides the messages that the user has cleared on another device. Returns true if none is left in the chat.
   */
  private applyClearing(info: ConversationInfo, arrivals: Arrivals): boolean {
    const clearedTo = Number(info.offsetMsgSeq);
    if (clearedTo > 0) this.unpackHistory(info);
    const hasChanged = this.messages.hideUpTo(info, clearedTo);
    const { channelId, channelType } = info;
    if (hasChanged) arrivals.cleared.push({ channelId, channelType });
    const isEmpty = clearedTo > 0 && clearedTo >= info.lastMsgSeq;
    if (isEmpty && hasChanged && !this.messages.newest(info)) this.conversations.delete(info);
    return isEmpty;
  }

  /** Stores messages from a sync. Returns all of them in order, including those that were stored before. */
  saveMessages(infos: readonly MessageInfo[], arrivals: Arrivals): MessageRecord[] {
    const messages = infos
      .map((info) => messageFromServer(info, this.uid))
      .sort((one, other) => one.messageSeq - other.messageSeq);
    const extras = infos.filter(hasExtra).map((info) => extraFromServer(info.extra, info));
    this.saveExtras(extras);
    this.messages.hideMutuallyDeleted(extras);
    // The phone may already know of a recall that has happened after the server had written this reply.
    const stored: MessageRecord[] = [];
    for (const message of this.messages.extras.mergeInto(messages)) {
      stored.push({ ...message, clientMsgNo: this.storeMessage(message, arrivals) });
    }
    return stored;
  }

  /** Returns the conversations whose unread count has changed, because unread messages were recalled. */
  saveExtras(changes: readonly ExtraChange[]): ConversationItem[] {
    const recalled = changes.flatMap(({ messageId, revoke }) => (revoke ? messageId : []));
    const newlyRecalled = this.messages
      .byMessageIds(recalled)
      .filter(({ fromUid, extra }) => fromUid !== this.uid && !extra.revoke);
    this.messages.extras.save(changes);
    const changed: ConversationItem[] = [];
    for (const message of newlyRecalled) {
      const conversation = this.conversations.uncountRecalled(message);
      if (conversation) changed.push(conversation);
    }
    return changed;
  }

  /** Puts a message without a number from the server at the end of its chat. */
  private withOrderSeq(message: MessageRecord): MessageRecord {
    return message.orderSeq > 0 ? message : { ...message, orderSeq: this.messages.nextOrderSeq(message) };
  }

  /** Returns the `clientMsgNo` under which the message is stored. */
  private storeMessage(message: MessageRecord, arrivals: Arrivals): string {
    const { kind, message: stored } = this.messages.storeReceived(message);
    const { clientMsgNo } = stored;
    if (kind === 'accepted') arrivals.accepted.push(stored);
    if (kind !== 'new' || message.isDeleted) return clientMsgNo;
    // The sender's name in a group and the quoted message are in other tables.
    const needsOtherTables = message.channelType === ChannelType.group || message.body.reply !== undefined;
    const complete = needsOtherTables ? this.messages.byClientMsgNo(clientMsgNo)! : stored;
    arrivals.messages.push({ ...complete, flags: message.flags });
    return clientMsgNo;
  }

  /** Updates the last message and the unread count of the messages' conversations. */
  private updateConversations(messages: readonly MessageRecord[]): ConversationItem[] {
    const channels = new Map<string, { channel: ChannelKey; unread: number }>();
    for (const message of messages) {
      const key = `${message.channelId}:${message.channelType}`;
      const unread = (channels.get(key)?.unread ?? 0) + Number(this.isUnread(message));
      channels.set(key, { channel: message, unread });
    }
    const changed: ConversationItem[] = [];
    for (const { channel, unread } of channels.values()) {
      const conversation = this.conversations.updateLastMessage(channel, unread);
      if (conversation) changed.push(conversation);
    }
    return changed;
  }

  private isUnread({ fromUid, flags }: MessageRecord): boolean {
    return fromUid !== this.uid && (flags & MessageFlag.unread) !== 0;
  }

  private saveConversation(info: ConversationInfo, isFirstSync: boolean, arrivals: Arrivals): void {
    const earlierCount = arrivals.messages.length;
    const messages = this.saveMessages(isFirstSync ? this.packHistory(info) : info.messages, arrivals);
    const newMessages = arrivals.messages.slice(earlierCount);
    const newUnread = newMessages.filter((message) => this.isUnread(message) && !message.extra.revoke);
    // The first sync contains many messages that were read long ago. Later syncs may leave messages out.
    const isUnreadKnown = !isFirstSync && this.conversations.isComplete(info);
    this.mergeIntoStored(info, messages, isUnreadKnown ? newUnread.length : undefined);
    arrivals.channels.push(...this.saveSettings(info));
  }

  private mergeIntoStored(
    info: ConversationInfo,
    messages: readonly MessageRecord[],
    newUnread: number | undefined,
  ): void {
    const last = messages.findLast((message) => !message.isDeleted);
    const incoming = {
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
   * Returns the `clientMsgNo` of the message that the chat list shows. This can differ from the server's last
   * message, because the phone may have unsent messages, or may have deleted that message.
   */
  private findLastShown(conversation: ConversationRecord): string {
    const { lastClientMsgNo } = conversation;
    const newest = this.messages.newest(conversation);
    const isHidden = () => this.messages.byClientMsgNo(lastClientMsgNo)?.isDeleted;
    return newest && (newest.messageSeq === 0 || isHidden()) ? newest.clientMsgNo : lastClientMsgNo;
  }

  /** Stores whether the chat is muted and pinned. Returns the channel if another device has changed that. */
  private saveSettings(info: ConversationInfo): ChannelRecord[] {
    const { channelId, channelType, mute, stick: top } = info;
    const stored = this.channels.get(info);
    if (stored?.mute === mute && stored.top === top) return [];
    return [this.channels.save({ channelId, channelType, mute, top })];
  }
}

function channelsOf(messages: readonly MessageRecord[]): Iterable<ChannelKey> {
  return new Map(
    messages.map((message) => [`${message.channelId}:${message.channelType}`, message]),
  ).values();
}
