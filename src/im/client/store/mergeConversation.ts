import { readIntFromJson } from '@/im/contents/json';
import type { ConversationRecord } from './records';

/**
 * A conversation as the server tells it, over the one stored here. The phone may know more: messages that came
 * after the server wrote its answer, messages that it hasn't sent yet, and what was read without a network.
 * @param unseen How many unread messages only this answer brought; `Infinity` if that is unknown.
 * @param later How many unread messages arrived after the server had written this answer.
 */
export function mergeConversation(
  incoming: ConversationRecord,
  stored: ConversationRecord,
  unseen: number,
  later: number,
): ConversationRecord {
  const merged = { ...incoming, extra: stored.extra ?? incoming.extra };
  merged.lastMsgTimestamp = Math.max(incoming.lastMsgTimestamp, stored.lastMsgTimestamp);
  merged.version = Math.max(incoming.version, stored.version);
  // What waits here has no number, however new it is.
  merged.lastMsgSeq = Math.max(incoming.lastMsgSeq, stored.lastMsgSeq);
  if (isOlder(incoming, stored)) {
    merged.lastClientMsgNo = stored.lastClientMsgNo;
    merged.lastMsgTimestamp = stored.lastMsgTimestamp;
  }
  const hasNoNews = incoming.lastMsgSeq === stored.lastMsgSeq || incoming.version < stored.version;
  if (hasNoNews || isOlder(incoming, stored)) merged.isDeleted = stored.isDeleted;
  if (merged.lastMsgSeq === stored.lastMsgSeq) merged.lastClientMsgNo ||= stored.lastClientMsgNo;
  const earlier = stored.unreadCount - later;
  const counted = Math.min(incoming.unreadCount, earlier + unseen);
  merged.unreadCount = counted + later;
  const uncounted = Math.min(earlier + (Number.isFinite(unseen) ? unseen : 0) - counted, earlier);
  if (merged.unreadCount === 0) merged.extra = null;
  else if (uncounted > 0) {
    const before = readIntFromJson(stored.extra ?? {}, 'uncounted');
    const uncountedTo = Math.min(stored.lastMsgSeq, incoming.lastMsgSeq);
    merged.extra = { ...merged.extra, uncounted: before + uncounted, uncountedTo };
  }
  return merged;
}

/** Numbers decide where they can: the times come from two clocks. */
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
