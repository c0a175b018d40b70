import type { ConversationRecord } from './records';
import { mergeUnreadCount, type NewUnread } from './unreadCount';

/**
 * Merges a conversation from a sync into the stored one. The phone may know more than the server's reply:
 * messages that arrived after the reply was written, messages that aren't sent yet, and what the user has
 * read offline.
 */
export function mergeConversation(
  incoming: ConversationRecord,
  stored: ConversationRecord,
  newUnread: NewUnread,
): ConversationRecord {
  const isOutdated = isOlder(incoming, stored);
  const hasNews =
    !isOutdated && incoming.lastMsgSeq !== stored.lastMsgSeq && incoming.version >= stored.version;
  // Take the higher sequence number, because unsent messages have the number 0.
  const lastMsgSeq = Math.max(incoming.lastMsgSeq, stored.lastMsgSeq);
  const fallback = lastMsgSeq === stored.lastMsgSeq ? stored.lastClientMsgNo : '';
  return {
    ...incoming,
    ...mergeUnreadCount(incoming, stored, newUnread),
    lastMsgSeq,
    lastClientMsgNo: (isOutdated ? stored : incoming).lastClientMsgNo || fallback,
    lastMsgTimestamp: isOutdated
      ? stored.lastMsgTimestamp
      : Math.max(incoming.lastMsgTimestamp, stored.lastMsgTimestamp),
    isDeleted: (hasNews ? incoming : stored).isDeleted,
    version: Math.max(incoming.version, stored.version),
  };
}

/**
 * Compares the sequence numbers of the last messages if possible, because their times may come from different
 * clocks.
 */
function isOlder(incoming: ConversationRecord, stored: ConversationRecord): boolean {
  const isSameMessage = stored.lastClientMsgNo !== '' && stored.lastClientMsgNo === incoming.lastClientMsgNo;
  if (isSameMessage || (incoming.lastMsgSeq > 0 && stored.lastMsgSeq > 0)) {
    return incoming.lastMsgSeq < stored.lastMsgSeq;
  }
  if (incoming.lastMsgTimestamp !== stored.lastMsgTimestamp) {
    return incoming.lastMsgTimestamp < stored.lastMsgTimestamp;
  }
  const hasUnsentLast = stored.lastMsgSeq === 0 && stored.lastClientMsgNo !== '';
  return hasUnsentLast && incoming.lastMsgSeq > 0;
}
