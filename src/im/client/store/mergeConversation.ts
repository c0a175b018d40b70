import { readIntFromJson } from '@/im/contents/json';
import type { ConversationRecord } from './records';

/**
 * Merges a conversation from a sync into the stored one. The phone may know more than the server's reply:
 * messages that arrived after the reply was written, messages that aren't sent yet, and what the user has
 * read offline.
 * @param newUnread How many unread messages only this reply contains. `Infinity` if that is unknown.
 * @param laterUnread How many unread messages arrived after the server had written the reply.
 */
export function mergeConversation(
  incoming: ConversationRecord,
  stored: ConversationRecord,
  newUnread: number,
  laterUnread: number,
): ConversationRecord {
  const merged = { ...incoming, extra: stored.extra ?? incoming.extra };
  merged.lastMsgTimestamp = Math.max(incoming.lastMsgTimestamp, stored.lastMsgTimestamp);
  merged.version = Math.max(incoming.version, stored.version);
  // Unsent messages have no number.
  merged.lastMsgSeq = Math.max(incoming.lastMsgSeq, stored.lastMsgSeq);
  if (isOlder(incoming, stored)) {
    merged.lastClientMsgNo = stored.lastClientMsgNo;
    merged.lastMsgTimestamp = stored.lastMsgTimestamp;
  }
  const hasNoNews = incoming.lastMsgSeq === stored.lastMsgSeq || incoming.version < stored.version;
  if (hasNoNews || isOlder(incoming, stored)) merged.isDeleted = stored.isDeleted;
  if (merged.lastMsgSeq === stored.lastMsgSeq) merged.lastClientMsgNo ||= stored.lastClientMsgNo;
  const earlierUnread = stored.unreadCount - laterUnread;
  // The server may count messages that the user has read offline.
  const unread = Math.min(incoming.unreadCount, earlierUnread + newUnread);
  merged.unreadCount = unread + laterUnread;
  const knownUnread = earlierUnread + (Number.isFinite(newUnread) ? newUnread : 0);
  const uncounted = Math.min(knownUnread - unread, earlierUnread);
  if (merged.unreadCount === 0) merged.extra = null;
  else if (uncounted > 0) {
    const before = readIntFromJson(stored.extra ?? {}, 'uncounted');
    const uncountedTo = Math.min(stored.lastMsgSeq, incoming.lastMsgSeq);
    merged.extra = { ...merged.extra, uncounted: before + uncounted, uncountedTo };
  }
  return merged;
}

/**
 * Compares the numbers of the last messages if possible, because the times may come from different clocks.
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
