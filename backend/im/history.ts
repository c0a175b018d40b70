import type { MessageInitShape } from '@bufbuild/protobuf';
import { isSystemAccount } from '@/api/client/systemAccounts';
import type {
  ConversationInfoSchema,
  MessageExtraSchema,
  MessageInfoSchema,
} from '@/api/schema/gen/im/v1/im_pb';
import { MessageFlag } from '@/im/client/wire/packets';
import type { Chats } from './chats';
import { channelFor, isMeantFor, type Message, type MessageState } from './messageLog';

const PAGE_SIZE = 20;
const MAX_PAGE_SIZE = 200;
/** The maximum size of all messages in a sync. The app loads older messages when it opens a chat. */
export const MAX_SYNC_CHARACTERS = 16 * 1024 * 1024;

/** A range of messages in a chat. `start` and `end` are sequence numbers. */
export interface MessageRange {
  direction: 'older' | 'newer';
  /** By default, the newest message, or the oldest one if the direction is "newer". */
  start?: number;
  /** The range ends before this message. */
  end?: number;
  limit?: number;
}

/** Reads conversations and messages, without those that the user has deleted or may not see. */
export class History {
  constructor(private readonly chats: Chats) {}

  /** A page of messages, oldest first. If it is shorter than the limit, there are no more messages. */
  page(viewer: string, channelId: string, range: MessageRange): Message[] {
    const { direction, start, end, limit = PAGE_SIZE } = range;
    const size = Math.min(limit, MAX_PAGE_SIZE);
    const room = this.chats.log.messagesIn(this.chats.roomOf(viewer, channelId));
    const oldest = this.chats.views.of(viewer, channelId).clearedTo + 1;
    const newest = room.length;
    if (direction === 'newer') {
      const first = Math.max(start ?? oldest, oldest);
      const last = Math.min(end === undefined ? newest : end - 1, first + size - 1);
      return messagesFromTo(room, first, last);
    }
    const last = Math.min(start ?? newest, newest);
    const first = Math.max(end === undefined ? oldest : end + 1, oldest, last - size + 1);
    return messagesFromTo(room, first, last);
  }

  /** The user's conversations, latest first. Each contains the messages that the device doesn't have yet. */
  conversations(
    viewer: string,
    lastKnownSeqs: ReadonlyMap<string, number>,
    limit: number,
  ): MessageInitShape<typeof ConversationInfoSchema>[] {
    const groups = this.chats.groups.of(viewer).map((group) => group.id);
    const conversations = [...this.chats.log.partnersOf(viewer), ...groups]
      .flatMap((channelId) => this.conversation(viewer, channelId, lastKnownSeqs.get(channelId), limit) ?? [])
      .sort((a, b) => Number(b.timestamp) - Number(a.timestamp));
    // If not all messages fit into the response, the latest conversations come first.
    let remaining = MAX_SYNC_CHARACTERS;
    for (const conversation of conversations) {
      conversation.messages = newestWithin(remaining, conversation.messages);
      for (const { payloadJson } of conversation.messages) remaining -= payloadJson.length;
    }
    return conversations;
  }

  /** A message as the viewer may see it. Deleted, recalled and opened ones are sent without their content. */
  info(viewer: string, message: Message) {
    const state = this.chats.log.stateOf(message.id);
    const isDeleted = this.isHidden(viewer, message);
    const isWithheld = isDeleted || state?.revokedBy || state?.flamed;
    return {
      header: { redDot: Number(this.countsAsUnread(viewer, message)) },
      messageId: String(message.id),
      clientMsgNo: message.clientMsgNo,
      messageSeq: BigInt(message.seq),
      fromUid: message.from,
      channelId: channelFor(viewer, message),
      channelType: message.channelType,
      timestamp: message.time,
      isDeleted,
      extra: state && extraOf(state),
      payloadJson: isWithheld ? JSON.stringify({ type: message.kind }) : this.chats.contents.of(message),
    } satisfies MessageInitShape<typeof MessageInfoSchema>;
  }

  isVisible(viewer: string, message: Message): boolean {
    const { clearedTo, removedAt } = this.chats.views.of(viewer, channelFor(viewer, message));
    return !this.isHidden(viewer, message) && message.seq > Math.max(clearedTo, removedAt);
  }

  /** Undefined if the conversation isn't in the viewer's list of chats. */
  private conversation(viewer: string, channelId: string, lastKnownSeq: number | undefined, limit: number) {
    const room = this.chats.log.messagesIn(this.chats.roomOf(viewer, channelId));
    const view = this.chats.views.of(viewer, channelId);
    // Skips hidden messages, because the app deletes a conversation if its last message is marked as deleted.
    const last = room.findLast((message) => !this.isHidden(viewer, message));
    if (!last) return undefined;
    // If the chat was cleared on another device, this device still needs the update to delete its messages.
    const wasClearedElsewhere = lastKnownSeq !== undefined && last.seq <= view.clearedTo;
    if (!wasClearedElsewhere && last.seq <= Math.max(view.clearedTo, view.removedAt)) return undefined;
    const first = Math.max(lastKnownSeq ?? 0, view.clearedTo, last.seq - limit);
    return {
      channelId,
      channelType: last.channelType,
      unread: this.countUnread(viewer, room.slice(Math.max(view.readTo, view.clearedTo))),
      timestamp: BigInt(last.time),
      lastMsgSeq: last.seq,
      lastClientMsgNo: last.clientMsgNo,
      offsetMsgSeq: BigInt(view.clearedTo),
      mute: view.mute,
      stick: view.stick,
      messages: room.slice(first, last.seq).map((message) => this.info(viewer, message)),
    };
  }

  private countUnread(viewer: string, messages: readonly Message[]): number {
    return messages.filter(
      (message) =>
        this.countsAsUnread(viewer, message) &&
        !this.isHidden(viewer, message) &&
        !this.chats.log.stateOf(message.id)?.revokedBy,
    ).length;
  }

  private countsAsUnread(viewer: string, message: Message): boolean {
    return (this.chats.flagsFor(viewer, message) & MessageFlag.unread) !== 0;
  }

  private isHidden(viewer: string, message: Message): boolean {
    const { log, views } = this.chats;
    const isWithdrawn = leavesNoTrace(log.stateOf(message.id));
    return isWithdrawn || !isMeantFor(viewer, message) || views.hasDeleted(viewer, message.id);
  }
}

/**
 * The messages with the sequence numbers `first` to `last`. The first message of a room has the number 1.
 * Empty if `first` is greater than `last`.
 */
const messagesFromTo = (room: readonly Message[], first: number, last: number): Message[] =>
  room.slice(first - 1, Math.max(last, first - 1));

/**
 * Drops the oldest messages until the others have at most `maxCharacters`. Always keeps the newest message,
 * which the list of chats shows.
 */
function newestWithin<T extends { payloadJson: string }>(maxCharacters: number, messages: T[]): T[] {
  let characters = 0;
  let first = messages.length;
  while (first > 0 && characters + messages[first - 1]!.payloadJson.length <= maxCharacters) {
    first -= 1;
    characters += messages[first]!.payloadJson.length;
  }
  return messages.slice(Math.min(first, messages.length - 1));
}

/** A message that a user recalls is replaced by a note. Recalled system messages disappear completely. */
const leavesNoTrace = (state?: MessageState): boolean =>
  state?.revokedBy !== undefined && isSystemAccount(state.revokedBy);

export function extraOf(state: MessageState): MessageInitShape<typeof MessageExtraSchema> {
  return {
    messageId: String(state.id),
    version: BigInt(state.version),
    revoke: state.revokedBy !== undefined,
    revoker: state.revokedBy ?? '',
    isMutualDeleted: leavesNoTrace(state),
    read: state.read ?? false,
    readCount: state.read ? 1 : 0,
    flamed: state.flamed ?? false,
    peerMessageId: String(state.peerId ?? 0),
  };
}
