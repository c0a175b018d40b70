import type { MessageInitShape } from '@bufbuild/protobuf';
import {
  type ConversationInfoSchema,
  type MessageExtraSchema,
  type MessageInfoSchema,
  PullMode,
} from '@/api/schema/gen/im/v1/im_pb';
import { isSystemAccount } from '@/im/client/systemAccounts';
import { MessageFlag } from '@/im/client/wire/packets';
import { type Chats, channelFor, isMeantFor } from './chats';
import type { Marks, Message } from './messageLog';

const PAGE = 20;
const LARGEST_PAGE = 200;
/** In characters, over all conversations: more would keep a new phone from having any. It gets the rest with each chat. */
const LONGEST_SYNC = 16 * 1024 * 1024;

export interface Range {
  /** Where the page begins; 0 or less means at the newest message. */
  start: number;
  /** Where it stops at the latest; this one is left out. 0 means no such bound. */
  end: number;
  limit: number;
  pullMode: PullMode;
}

/** The conversations and messages as one person may see them. */
export class History {
  constructor(private readonly chats: Chats) {}

  /** Messages from `start` on, oldest first. A page shorter than the limit means that there are no more. */
  page(viewer: string, channelId: string, { start, end, limit, pullMode }: Range): Message[] {
    const room = this.chats.log.in(this.chats.roomOf(viewer, channelId));
    const { clearedTo } = this.chats.views.of(viewer, channelId);
    const size = Math.min(limit > 0 ? limit : PAGE, LARGEST_PAGE);
    if (pullMode === PullMode.PullModeUp && start > 0) {
      const first = Math.max(start, clearedTo + 1);
      const last = Math.min(end > 0 ? end - 1 : room.length, first + size - 1);
      return room.slice(first - 1, Math.max(last, first - 1));
    }
    const last = start > 0 ? Math.min(start, room.length) : room.length;
    const first = Math.max(end + 1, clearedTo + 1, last - size + 1, 1);
    return room.slice(first - 1, Math.max(last, first - 1));
  }

  /** The person's conversations, latest first, each with what is newer than the number that he holds. */
  conversations(
    viewer: string,
    held: ReadonlyMap<string, number>,
    limit: number,
  ): MessageInitShape<typeof ConversationInfoSchema>[] {
    const groups = this.chats.groups.of(viewer).map((group) => group.id);
    const conversations = [...this.chats.log.partnersOf(viewer), ...groups]
      .flatMap((channelId) => this.conversation(viewer, channelId, held.get(channelId), limit) ?? [])
      .sort((a, b) => Number(b.timestamp) - Number(a.timestamp));
    let left = LONGEST_SYNC;
    const isTooMuch = ({ payloadJson }: { payloadJson: string }) => {
      left -= payloadJson.length;
      return left < 0;
    };
    return conversations.map((conversation) => {
      const { messages } = conversation;
      // The list of chats shows the last one.
      const first = Math.min(messages.findLastIndex(isTooMuch) + 1, messages.length - 1);
      return { ...conversation, messages: messages.slice(first) };
    });
  }

  info(viewer: string, message: Message) {
    const marks = this.chats.log.marksOf(message.id);
    const isDeleted = this.isHidden(viewer, message);
    const withheld = isDeleted || marks?.revokedBy || marks?.flamed;
    return {
      header: { redDot: Number(this.counts(viewer, message)) },
      messageId: String(message.id),
      clientMsgNo: message.clientMsgNo,
      messageSeq: BigInt(message.seq),
      fromUid: message.from,
      channelId: channelFor(viewer, message),
      channelType: message.channelType,
      timestamp: message.time,
      isDeleted,
      extra: marks && extraOf(marks),
      payloadJson: withheld ? JSON.stringify({ type: message.kind }) : this.chats.contentOf(message),
    } satisfies MessageInitShape<typeof MessageInfoSchema>;
  }

  isKept(viewer: string, message: Message): boolean {
    const { clearedTo, removedAt } = this.chats.views.of(viewer, channelFor(viewer, message));
    return !this.isHidden(viewer, message) && message.seq > Math.max(clearedTo, removedAt);
  }

  private conversation(viewer: string, channelId: string, held: number | undefined, limit: number) {
    const room = this.chats.log.in(this.chats.roomOf(viewer, channelId));
    const view = this.chats.views.of(viewer, channelId);
    // A client takes a conversation for deleted when its last message is.
    const last = room.findLast((message) => !this.isHidden(viewer, message));
    if (!last) return undefined;
    // A device that still has what was cleared on another one must hear of it.
    const isNews = held !== undefined && last.seq <= view.clearedTo;
    if (!isNews && last.seq <= Math.max(view.clearedTo, view.removedAt)) return undefined;
    const first = Math.max(held ?? 0, view.clearedTo, last.seq - limit);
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
        this.counts(viewer, message) &&
        !this.isHidden(viewer, message) &&
        !this.chats.log.marksOf(message.id)?.revokedBy,
    ).length;
  }

  /** As unread, as long as he hasn't read it. */
  private counts(viewer: string, message: Message): boolean {
    return (this.chats.flagsFor(viewer, message) & MessageFlag.unread) !== 0;
  }

  private isHidden(viewer: string, message: Message): boolean {
    const { log, views } = this.chats;
    const isWithdrawn = leavesNoTrace(log.marksOf(message.id));
    return isWithdrawn || !isMeantFor(viewer, message) || views.hasDeleted(viewer, message.id);
  }
}

/** What a person takes back stands as recalled in the chat. Of the product's own notices nothing is left. */
const leavesNoTrace = (marks?: Marks): boolean =>
  marks?.revokedBy !== undefined && isSystemAccount(marks.revokedBy);

export function extraOf(marks: Marks): MessageInitShape<typeof MessageExtraSchema> {
  return {
    messageId: String(marks.id),
    version: BigInt(marks.version),
    revoke: marks.revokedBy !== undefined,
    revoker: marks.revokedBy ?? '',
    isMutualDeleted: leavesNoTrace(marks),
    read: marks.read ?? false,
    readCount: marks.read ? 1 : 0,
    flamed: marks.flamed ?? false,
    peerMessageId: String(marks.peerId ?? 0),
  };
}
