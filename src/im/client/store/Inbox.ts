import type { ConversationInfo, MessageInfo } from '@/api/schema/gen/im/v1/im_pb';
import { CmdContent } from '@/im/contents';
import { MessageFlag, type RecvPacket } from '../wire/packets';
import type { ChannelDao } from './ChannelDao';
import { type ConversationDao, parentOf } from './ConversationDao';
import { extraFromServer, hasExtra, messageFromPacket, messageFromServer } from './incoming';
import type { MessageDao } from './MessageDao';
import { mergeConversation } from './mergeConversation';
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

/** What a batch from the server brought. */
export class Arrivals {
  /** The phone had no chats of this account before. */
  isFirstSync = false;
  /** New here and meant to be seen, oldest first. */
  readonly messages: MessageRecord[] = [];
  /** Own messages that turn out to have reached the server. */
  readonly accepted: MessageRecord[] = [];
  /** Each with the newest row that was there when it came. */
  readonly commands: { message: MessageRecord; newestRow: number }[] = [];
  /** What the user has cleared on another phone, up to a message or whole. */
  readonly cleared: ChannelKey[] = [];
  conversations: ConversationItem[] = [];
  readonly channels: ChannelRecord[] = [];
}

/** Takes in what the server sends: each message once, however often and by whichever way it comes. */
export class Inbox {
  constructor(
    private readonly uid: string,
    private readonly messages: MessageDao,
    private readonly conversations: ConversationDao,
    private readonly channels: ChannelDao,
    private readonly packed: PackedHistories,
  ) {}

  /** A batch of live messages. Commands and messages not meant to last are handed on without a row. */
  receive(packets: readonly RecvPacket[]): Arrivals {
    const arrivals = new Arrivals();
    const hasPackedHistories = this.packed.next() !== undefined;
    for (const packet of packets) {
      const message = this.placed(messageFromPacket(packet, this.uid));
      // The history may already contain this message. It would be counted and announced twice.
      if (hasPackedHistories) this.unpackHistory(message);
      if (message.type === CmdContent.type)
        arrivals.commands.push({ message, newestRow: this.messages.newestRow() });
      else if (message.isDeleted) continue;
      else if (message.flags & MessageFlag.noPersist) arrivals.messages.push(message);
      else this.deliver(message, arrivals);
    }
    arrivals.conversations = this.countUnread(arrivals.messages.filter((message) => message.clientSeq > 0));
    return arrivals;
  }

  saveConversations(infos: readonly ConversationInfo[]): Arrivals {
    const arrivals = new Arrivals();
    const isFirstSync = !this.conversations.hasSynced();
    arrivals.isFirstSync = isFirstSync;
    for (const info of infos) {
      if (!this.isCleared(info, arrivals)) {
        const before = arrivals.messages.length;
        const messages = this.saveMessages(isFirstSync ? this.packHistory(info) : info.messages, arrivals);
        const unseen = arrivals.messages
          .slice(before)
          .filter((message) => this.isUnread(message) && !message.extra.revoke);
        // The first sync brings many messages that were read long ago. Later ones may leave messages out.
        const isUnseenKnown = !isFirstSync && this.conversations.isComplete(info);
        this.saveConversation(info, messages, isUnseenKnown ? unseen.length : Infinity);
        arrivals.channels.push(...this.saveSwitches(info));
      }
      this.conversations.noteSynced(info);
    }
    this.conversations.finishSync();
    arrivals.conversations = infos.flatMap((info) => this.conversations.item(info) ?? []);
    return arrivals;
  }

  /** Must run before anything reads, counts or clears the chat's messages. */
  unpackHistory(channel: ChannelKey): void {
    this.saveMessages(this.packed.take(channel), new Arrivals());
  }

  /** Returns only the last visible message, which the chat list needs at once. */
  private packHistory(info: ConversationInfo): MessageInfo[] {
    if (info.messages.length > 1) this.packed.add(info, info.messages);
    const last = [...info.messages]
      .sort((one, other) => Number(other.messageSeq - one.messageSeq))
      .find((message) => !messageFromServer(message, this.uid).isDeleted);
    return last ? [last] : [];
  }

  /** What the user has deleted on another phone goes here, too. True when nothing is left of the conversation. */
  private isCleared(info: ConversationInfo, arrivals: Arrivals): boolean {
    const clearedTo = Number(info.offsetMsgSeq);
    if (clearedTo > 0) this.unpackHistory(info);
    const hasChanged = this.messages.hideUpTo(info, clearedTo);
    const { channelId, channelType } = info;
    if (hasChanged) arrivals.cleared.push({ channelId, channelType });
    const isEmpty = clearedTo > 0 && clearedTo >= info.lastMsgSeq;
    if (isEmpty && hasChanged && !this.messages.newest(info)) this.conversations.delete(info);
    return isEmpty;
  }

  /** Gives the messages in the order of their numbers, stored before or not. */
  saveMessages(infos: readonly MessageInfo[], arrivals: Arrivals): MessageRecord[] {
    const messages = infos
      .map((info) => messageFromServer(info, this.uid))
      .sort((one, other) => one.messageSeq - other.messageSeq);
    const extras = infos.filter(hasExtra).map((info) => extraFromServer(info.extra, info));
    this.saveExtras(extras);
    this.messages.hideMutuallyDeleted(extras);
    // One may have been recalled while the answer was on its way: the phone knows that already.
    return this.messages
      .withExtras(messages)
      .map((message) => ({ ...message, clientMsgNo: this.deliver(message, arrivals) }));
  }

  /** Gives the conversations that have less unread now: what somebody has taken back counts no longer. */
  saveExtras(changes: readonly ExtraChange[]): ConversationItem[] {
    const recalled = changes.flatMap(({ messageId, revoke }) => (revoke ? messageId : []));
    const standing = this.messages
      .byMessageIds(recalled)
      .filter(({ fromUid, extra }) => fromUid !== this.uid && !extra.revoke);
    this.messages.saveExtras(changes);
    return standing.flatMap((message) => this.conversations.countRecalled(message, this.uid) ?? []);
  }

  /** A message without a number stands at the end of its chat. */
  private placed(message: MessageRecord): MessageRecord {
    return message.orderSeq > 0 ? message : { ...message, orderSeq: this.messages.nextOrderSeq(message) };
  }

  /** Gives the number under which the message is stored. */
  private deliver(message: MessageRecord, arrivals: Arrivals): string {
    const { kind, message: stored } = this.messages.deliver(message);
    const { clientMsgNo } = stored;
    if (kind === 'accepted') arrivals.accepted.push(stored);
    if (kind !== 'new' || message.isDeleted) return clientMsgNo;
    // Who sent it and what became of the message that it quotes stand in other tables.
    const hasCompanions = message.channelType === ChannelType.group || message.body.reply !== undefined;
    const whole = hasCompanions ? this.messages.byClientMsgNo(clientMsgNo)! : stored;
    arrivals.messages.push({ ...whole, flags: message.flags });
    return clientMsgNo;
  }

  private countUnread(messages: readonly MessageRecord[]): ConversationItem[] {
    const channels = new Map<string, { channel: ChannelKey; unread: number }>();
    for (const message of messages) {
      const key = `${message.channelId}:${message.channelType}`;
      const unread = (channels.get(key)?.unread ?? 0) + Number(this.isUnread(message));
      channels.set(key, { channel: message, unread });
    }
    return [...channels.values()].flatMap(
      ({ channel, unread }) => this.conversations.noteNewest(channel, unread) ?? [],
    );
  }

  private isUnread({ fromUid, flags }: MessageRecord): boolean {
    return fromUid !== this.uid && (flags & MessageFlag.unread) !== 0;
  }

  private saveConversation(info: ConversationInfo, messages: readonly MessageRecord[], unseen: number): void {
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
      ? mergeConversation(
          incoming,
          stored,
          unseen,
          this.conversations.countLaterUnread(stored, info, this.uid),
        )
      : incoming;
    this.conversations.save({ ...merged, lastClientMsgNo: this.lastShown(merged) });
  }

  /** The server knows nothing of what waits or failed here, and may name a message that was deleted since. */
  private lastShown(conversation: ConversationRecord): string {
    const { lastClientMsgNo } = conversation;
    const newest = this.messages.newest(conversation);
    const isHidden = () => this.messages.byClientMsgNo(lastClientMsgNo)?.isDeleted;
    return newest && (newest.messageSeq === 0 || isHidden()) ? newest.clientMsgNo : lastClientMsgNo;
  }

  /** The two switches of a channel that another phone of the user can have turned. */
  private saveSwitches(info: ConversationInfo): ChannelRecord[] {
    const { channelId, channelType, mute, stick: top } = info;
    const stored = this.channels.get(info);
    if (stored?.mute === mute && stored.top === top) return [];
    return [this.channels.save({ channelId, channelType, mute, top })];
  }
}
