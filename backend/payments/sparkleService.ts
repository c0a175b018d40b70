import { timestampFromMs } from '@bufbuild/protobuf/wkt';
import type { ServiceImpl } from '@connectrpc/connect';
import { systemAccounts } from '@/api/client/systemAccounts';
import type { Call } from '@/api/schema/gen/sns/v1/sns_pb';
import type { Backend } from '../backend';
import { dateTimeText } from '../formatting';
import { callerOf } from '../gateway/authentication';
import { failedPrecondition, notFound } from '../gateway/errors';
import { pictureWidths } from '../media/media';
import { incognitoAvatarUrl, type Visit } from '../people/visits';
import { visibleSparklesOfOthers } from '../search/sparkleMethods';
import { type Sparkle, sparkleOffers, titlesOf } from './sparkles';

/** Starts Sparkles (paid boosts), and returns their results. */
export function callService(backend: Backend): Partial<ServiceImpl<typeof Call>> {
  const { store, sparkles, balances, visits, users, media, messenger } = backend;

  /**
   * The result of a Sparkle so far. `viewers` have seen the user in a list, and `visitors` have opened the
   * profile.
   */
  const resultOf = (sparkle: Sparkle, viewer: number) => {
    const { id, userId, viewers = [] } = sparkle;
    const visitors = visits.during(sparkle);
    const avatarUrlOf = ({ visitor, alias }: Visit) =>
      alias
        ? incognitoAvatarUrl(alias)
        : media.urlOf(users.getExisting(visitor).profile.avatar, viewer, pictureWidths.icon);
    return {
      callId: id,
      userId,
      // In the API, `homepageViews` counts visitors, and `profileViews` everybody who has seen the user.
      homepageViews: visitors.length,
      profileViews: new Set([...viewers, ...visitors.map(({ visitor }) => visitor)]).size,
      topVisitorAvatars: visitors.slice(0, 3).map(avatarUrlOf),
    };
  };

  return {
    startCall({ type, bizId }, context) {
      const { userId } = callerOf(context);
      if (sparkles.wasStarted(userId, bizId)) return {};
      if (sparkles.runningOf(userId))
        throw failedPrecondition('极速呼唤正在进行中', 'A Sparkle is already running');
      const offer = sparkleOffers[type];
      if (!offer) throw notFound('没有这样的时长', 'This duration isn’t available');
      store.transaction(() => {
        // The app recognizes this error by its message, so the message is the same in both languages.
        if (!balances.change(userId, -offer.price, titlesOf(offer)))
          throw failedPrecondition('扣费失败', '扣费失败');
        sparkles.start(userId, bizId, offer.durationMs);
      });
      const { duration } = offer;
      messenger.sendSystemMessage(systemAccounts.sparkles, userId, {
        zh: `你的呼唤已开始，${duration.zh}内更多人会看到你`,
        en: `Your Sparkle has started: more people will see you for ${duration.en}`,
      });
      return {};
    },

    getCallInfoByUser(_, context) {
      const { userId } = callerOf(context);
      const sparkle = sparkles.runningOf(userId);
      if (!sparkle) return { hasCalling: false };
      return { ...resultOf(sparkle, userId), hasCalling: true, endTime: timestampFromMs(sparkle.endsAt) };
    },

    getCallResult({ callId }, context) {
      const { userId } = callerOf(context);
      const sparkle = sparkles.get(callId);
      if (sparkle?.userId !== userId) throw notFound('没有找到结果', 'Result not found');
      const visitors = visits.during(sparkle);
      // Visitors who haven't seen the boost would have come anyway.
      const otherVisitors = visitors.filter(({ visitor }) => !sparkle.viewers?.includes(visitor));
      return {
        ...resultOf(sparkle, userId),
        startTime: dateTimeText(sparkle.startedAt),
        // The factor by which the boost has increased the number of visitors, at least 1.
        multiple: Math.max(Math.round(visitors.length / Math.max(otherVisitors.length, 1)), 1),
      };
    },

    getCallCount: (_, context) => ({ count: visibleSparklesOfOthers(backend, callerOf(context)).length }),
  };
}
