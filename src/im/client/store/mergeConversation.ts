import { readIntFromJson } from '@/im/contents/json';
import type { ConversationRecord } from './records';

/**
 * A conversation as the server tells it, over the one stored here. The phone may know more: messages that came
 * after the server wrote its answer, messages that it hasn't sent yet, and what was read without a network. `unseen`
 * counts the others' messages that only this answer brought: on a new phone, most of them were read long ago.
 */
export function mergeConversation(
  incoming: ConversationRecord,
  stored: ConversationRecord,
  unseen: number,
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
  if (isOlder(incoming, stored) || incoming.version < stored.version) {
    merged.unreadCount = stored.unreadCount + Math.min(unseen, incoming.unreadCount);
    merged.isDeleted = stored.isDeleted;
  } else {
    merged.unreadCount = Math.min(incoming.unreadCount, stored.unreadCount + unseen);
    if (incoming.lastMsgSeq === stored.lastMsgSeq) merged.isDeleted = stored.isDeleted;
  }
  if (merged.lastMsgSeq === stored.lastMsgSeq) merged.lastClientMsgNo ||= stored.lastClientMsgNo;
  const uncounted = Math.min(stored.unreadCount + unseen - merged.unreadCount, stored.unreadCount);
  if (merged.unreadCount === 0) merged.extra = null;
  else if (uncounted > 0) {
    const earlier = readIntFromJson(stored.extra ?? {}, 'uncounted');
    merged.extra = { ...merged.extra, uncounted: earlier + uncounted, uncountedTo: stored.lastMsgSeq };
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
