import type { MessageInfo } from '@/api/schema/gen/im/v1/im_pb';
import { CmdContent } from '@/im/contents';
import { MessageFlag, type RecvPacket } from '../wire/packets';
import type { ConversationDao } from './ConversationDao';
import type { MessageDao } from './MessageDao';
import { extraFromServer, hasExtra, messageFromPacket, messageFromServer } from './messageFromServer';
import type { PackedHistories } from './PackedHistories';
import {
  type ChannelKey,
  type ChannelRecord,
  ChannelType,
  type ConversationItem,
  type ExtraChange,
  type MessageRecord,
} from './records';
import type { SyncProgress } from './SyncProgress';
import { isUnread } from './unreadCount';

/** What a batch of messages or conversations from the server has changed. */
export class Arrivals {
  /** True if the first sync on this phone wasn't complete when the batch arrived. */
  isBeforeSync = false;
  /** New visible messages, oldest first. */
  readonly messages: MessageRecord[] = [];
  /** The user's messages that the phone had marked as unsent, but that the server has received. */
  readonly accepted: MessageRecord[] = [];
  /** Commands, each with the row id of the newest stored message when the command arrived. */
  readonly commands: { message: MessageRecord; newestRow: number }[] = [];
  /** Chats that the user has cleared on another device, completely or up to a message. */
  readonly cleared: ChannelKey[] = [];
  conversations: ConversationItem[] = [];
  readonly channels: ChannelRecord[] = [];
}

/** Stores messages from the server. A message is stored once, even if it arrives both live and in syncs. */
export class Inbox {
  constructor(
    private readonly uid: string,
    private readonly messages: MessageDao,
    private readonly conversations: ConversationDao,
    private readonly packed: PackedHistories,
    private readonly syncProgress: SyncProgress,
  ) {}

  /**
   * Stores a batch of live messages. Commands and messages with the flag `noPersist` are returned, but not
   * stored.
   */
  receive(packets: readonly RecvPacket[]): Arrivals {
    const arrivals = new Arrivals();
    arrivals.isBeforeSync = !this.syncProgress.isFirstSyncDone();
    const messages = packets.map((packet) => messageFromPacket(packet, this.uid));
    // If a received message is also in a packed history, the first sync has already counted the message as
    // unread. Unpack the histories first, so that the message isn't counted twice.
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

  /**
   * Unpacks the chat's history from the first sync, unless that has already happened. Call this before
   * reading, counting or clearing the chat's messages.
   */
  unpackHistory(channel: ChannelKey): void {
    const messages = this.packed.take(channel);
    if (messages.length > 0) this.saveMessages(messages, new Arrivals());
  }

  /** Stores messages from a sync. Returns all of them in order, including those that were already stored. */
  saveMessages(infos: readonly MessageInfo[], arrivals: Arrivals): MessageRecord[] {
    const messages = infos
      .map((info) => messageFromServer(info, this.uid))
      .sort((one, other) => one.messageSeq - other.messageSeq);
    const extras = infos.filter(hasExtra).map((info) => extraFromServer(info.extra, info));
    this.saveExtras(extras);
    this.messages.hideMutuallyDeleted(extras);
    // The phone may know changes that are newer than this reply, such as a recall. Merge them into the
    // messages.
    const stored: MessageRecord[] = [];
    for (const message of this.messages.extras.mergeInto(messages)) {
      stored.push({ ...message, clientMsgNo: this.storeMessage(message, arrivals) });
    }
    return stored;
  }

  /**
   * Stores changes to messages, such as recalls. If unread messages were recalled, returns their
   * conversations with the new unread counts.
   */
  saveExtras(changes: readonly ExtraChange[]): ConversationItem[] {
    const recalled = changes.flatMap(({ messageId, revoke }) => (revoke ? messageId : []));
    // Sort the newest message first. To find out whether a recalled message was unread, `subtractRecalled`
    // compares the unread count with the number of newer messages. That number doesn't include recalled
    // messages, so the unread count must no longer include them either.
    const newlyRecalled = this.messages
      .byMessageIds(recalled)
      .filter(({ fromUid, extra }) => fromUid !== this.uid && !extra.revoke)
      .sort((one, other) => other.messageSeq - one.messageSeq);
    this.messages.extras.save(changes);
    const changed: ConversationItem[] = [];
    for (const message of newlyRecalled) {
      const conversation = this.conversations.subtractRecalled(message);
      if (conversation) changed.push(conversation);
    }
    return changed;
  }

  /** Puts a message without a sequence number at the end of its chat. */
  private withOrderSeq(message: MessageRecord): MessageRecord {
    return message.orderSeq > 0 ? message : { ...message, orderSeq: this.messages.nextOrderSeq(message) };
  }

  /** Returns the `clientMsgNo` under which the message is stored. */
  private storeMessage(message: MessageRecord, arrivals: Arrivals): string {
    const { kind, message: stored } = this.messages.storeReceived(message);
    const { clientMsgNo } = stored;
    if (kind === 'accepted') arrivals.accepted.push(stored);
    if (kind !== 'new' || message.isDeleted) return clientMsgNo;
    // A group message needs the sender's name, and a reply needs the quoted message. Both are in other
    // tables.
    const needsOtherTables = message.channelType === ChannelType.group || message.body.reply !== undefined;
    const complete = needsOtherTables ? this.messages.byClientMsgNo(clientMsgNo)! : stored;
    arrivals.messages.push({ ...complete, flags: message.flags });
    return clientMsgNo;
  }

  /** Updates the last message and the unread count of the conversations to which the messages belong. */
  private updateConversations(messages: readonly MessageRecord[]): ConversationItem[] {
    const channels = new Map<string, { channel: ChannelKey; unread: number }>();
    for (const message of messages) {
      const key = `${message.channelId}:${message.channelType}`;
      const unread = (channels.get(key)?.unread ?? 0) + Number(isUnread(message, this.uid));
      channels.set(key, { channel: message, unread });
    }
    const changed: ConversationItem[] = [];
    for (const { channel, unread } of channels.values()) {
      const conversation = this.conversations.updateLastMessage(channel, unread);
      if (conversation) changed.push(conversation);
    }
    return changed;
  }
}

function channelsOf(messages: readonly MessageRecord[]): Iterable<ChannelKey> {
  return new Map(
    messages.map((message) => [`${message.channelId}:${message.channelType}`, message]),
  ).values();
}
