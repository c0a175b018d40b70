import * as schema from '@/api/schema/gen/sns/v1/sns_pb';
import { cacheFirstPage, fetchPage, userKey } from './caching';
import { callApi, sendAction } from './callApi';
import { apiEnvironment } from './environment';

const relation = schema.Relation.method;
const call = schema.Call.method;
const blacklist = schema.Blacklist.method;
const visit = schema.Visit.method;
const setting = schema.Setting.method;

/**
 * Requests for followers and followed users. `sourceId` is the other user's id. In all lists, `last` is the
 * cursor of the next page, 0 for the first one.
 */
export const SnsRelation = {
  follow: (sourceId: number) => sendAction(relation.follow, { sourceId }, { unanswered: 'throw' }),
  unfollow: (sourceId: number) => sendAction(relation.unfollow, { sourceId }, { unanswered: 'throw' }),
  /** Removes a follower. */
  unfollowReverse: (sourceId: number) =>
    sendAction(relation.unfollowReverse, { sourceId }, { unanswered: 'throw' }),
  getFollower: (last: number) => fetchPage(relation.getFollower, last, userKey('_fans_list')),
  getFollowing: (last: number) => fetchPage(relation.getFollowing, last, userKey('_follow_list')),
  getNewFollower: (last: number) => fetchPage(relation.getNewFollower, last, userKey('_new_fans_list')),
  getMentionList: (keyword: string | undefined, page: number) =>
    callApi(
      relation.getMentionList,
      { keyword, page },
      cacheFirstPage('at_users_list', page === 1 && !keyword),
    ),
  /** Sends no request if `userId` is 0, which means that the user isn't known yet. */
  getStatistics: (userId: number) =>
    callApi(relation.getStatistics, { userId }, { sendIf: userId > 0, cache: `relation_count_${userId}` }),
};

/**
 * The message with which the server refuses a Sparkle that the user can't pay. This error has no code of its
 * own.
 */
const PAYMENT_FAILED = '扣费失败';

/** A "call" in the schema is a Sparkle: a paid promotion that makes the user more visible for a while. */
export const SnsCall = {
  getCallCount: () => callApi(call.getCallCount, {}),
  getCallInfoByUser: () => callApi(call.getCallInfoByUser, {}),
  getCallResult: (callId: number, onMissing?: () => void) =>
    callApi(call.getCallResult, { callId }, { cache: `call_result_${callId}`, onMissing }),
  /**
   * `bizId` is an idempotency key: the server charges the user only once for each key. If the user has too
   * few Sparks (the app's currency), `onTooFewSparks` is called, and no error is shown.
   */
  startCall: (bizId: string, type: schema.CallDuration, onTooFewSparks: () => void) =>
    sendAction(
      call.startCall,
      { type, bizId },
      { unanswered: 'retry after timeout', expectedErrors: { [PAYMENT_FAILED]: onTooFewSparks } },
    ),
};

export const SnsBlacklist = {
  add: (sourceId: number) => sendAction(blacklist.add, { sourceId }, { unanswered: 'throw' }),
  delete: (sourceId: number) => sendAction(blacklist.delete, { sourceId }, { unanswered: 'throw' }),
  getCount: () => {
    const key = userKey('_my_block_list_count');
    const onReply = ({ count }: schema.GetCountReply) => apiEnvironment().store.setInt(key, count);
    return callApi(blacklist.getCount, {}, { onReply });
  },
  getList: (last: number, size = 20) =>
    callApi(blacklist.getList, { last, size }, cacheFirstPage(userKey('_my_block_list'), !last)),
};

export const SnsVisit = {
  getStatistics: () => callApi(visit.getStatistics, {}, { cache: userKey('_visitor_info') }),
  getVisitorList: (last: number) => fetchPage(visit.getVisitorList, last, userKey('_visitor_list')),
};

export const SnsSetting = {
  cacheKey: () => userKey('_sns_setting'),
  getUserPrivacySetting: () => callApi(setting.getUserPrivacySetting, {}, { cache: SnsSetting.cacheKey() }),
  updateUserPrivacySetting: (changes: {
    onlyAcceptVerifiedUserMsg?: boolean;
    disableReadReceiptForStranger?: boolean;
    StealthMode?: boolean;
  }) => sendAction(setting.updateUserPrivacySetting, changes, { unanswered: 'throw' }),
};

export const SnsReply = {
  getReplyList: (last: number) => fetchPage(schema.Reply.method.getReplyList, last, userKey('_reply_list')),
};

export const SnsLike = {
  getLikedList: (last: number) => fetchPage(schema.Like.method.getLikedList, last, userKey('_belike_list')),
};
