/**
 * Reconciles the unread counts of the phone and the server.
 *
 * When an unread message is recalled, or read on another device, the server reduces the conversation's unread
 * count. A phone that was offline first receives the reduced count, and only later learns which messages were
 * recalled. The phone must not subtract these messages a second time. Therefore `extra.uncounted` contains
 * the number of messages that the server has already subtracted.
 */
import { MessageFlag } from '../wire/packets';
import type { ConversationRecord, MessageRecord } from './records';

export interface NewUnread {
  /** The number of new unread messages in the server's reply. Undefined if that number is unknown. */
  inReply?: number;
  /** The number of unread messages that are newer than the server's reply. */
  afterReply: number;
}

export function mergeUnreadCount(
  incoming: ConversationRecord,
  stored: ConversationRecord,
  { inReply, afterReply }: NewUnread,
): Pick<ConversationRecord, 'unreadCount' | 'extra'> {
  const storedBeforeReply = stored.unreadCount - afterReply;
  const expected = storedBeforeReply + (inReply ?? 0);
  // Limit the server's count, which may include messages that the user has read offline.
  const counted = inReply === undefined ? incoming.unreadCount : Math.min(incoming.unreadCount, expected);
  const unreadCount = counted + afterReply;
  if (unreadCount === 0) return { unreadCount, extra: null };

  const newlyUncounted = Math.min(expected - counted, storedBeforeReply);
  if (newlyUncounted <= 0) return { unreadCount, extra: stored.extra };
  const uncounted = (stored.extra?.uncounted ?? 0) + newlyUncounted;
  const uncountedTo = Math.min(stored.lastMsgSeq, incoming.lastMsgSeq);
  return { unreadCount, extra: { uncounted, uncountedTo } };
}

/**
 * Subtracts a recalled message from the unread count, unless the user has read the message or the server has
 * already subtracted it. `newerCount` is the number of newer messages from other people in the chat.
 */
export function subtractRecalled(
  conversation: ConversationRecord,
  messageSeq: number,
  newerCount: number,
): ConversationRecord {
  const { unreadCount, extra } = conversation;
  const uncounted = extra && messageSeq <= extra.uncountedTo ? extra.uncounted : 0;
  // The unread messages are always the newest ones. If there are enough newer messages, the user had already
  // read the recalled message.
  const wasRead = newerCount >= unreadCount + uncounted;
  if (wasRead) return conversation;
  if (extra && uncounted > 0) return { ...conversation, extra: { ...extra, uncounted: uncounted - 1 } };
  return { ...conversation, unreadCount: unreadCount - 1 };
}

/** Whether a new message adds to this user's unread count. */
export const isUnread = ({ fromUid, flags, extra }: MessageRecord, uid: string): boolean =>
  fromUid !== uid && (flags & MessageFlag.unread) !== 0 && !extra.revoke;
