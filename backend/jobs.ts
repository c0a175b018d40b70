import type { JsonObject } from '@bufbuild/protobuf';
import { systemAccounts } from '@/api/client/systemAccounts';
import { OperationContent } from '@/im/contents';
import type { Backend } from './backend';
import { MINUTE, SECOND } from './clock';
import type { Language } from './formatting';
import type { Sparkle } from './payments/sparkles';
import { runEvery } from './runEvery';

/**
 * Approves pending reviews, reports the results of ended Sparkles (paid boosts), and resends deleted security
 * notices.
 */
export function startJobs(backend: Backend): void {
  runEvery(SECOND, () => backend.reviews.approveDue());
  runEvery(SECOND, () => sendSparkleNotices(backend));
  // Runs only once a minute, so that an attacker who deletes the security notice on the user's phone doesn't
  // see it reappear.
  runEvery(MINUTE, () => backend.newLoginMethods.resendNotices());
}

function sendSparkleNotices(backend: Backend): void {
  for (const sparkle of backend.sparkles.takeEnded()) {
    backend.messenger.sendSystemMessage(systemAccounts.sparkles, sparkle.userId, sparkleNotice(sparkle));
  }
}

/**
 * Notifies the user that their Sparkle (a paid boost) has ended. The app has no other link to the results of
 * a Sparkle.
 */
export function sparkleNotice({ id }: Sparkle): Record<Language, JsonObject> {
  // This isn't a typo: the app's route is called "spotilight".
  const card = { image: 'call_done', buttonLink: `quonapp://spotilight?id=${id}` };
  const zh = { title: '极速呼唤已结束', content: '看看这段时间有多少人注意到了你。', buttonDesc: '查看结果' };
  const en = {
    title: 'Your Sparkle has ended',
    content: 'See how many people noticed you.',
    buttonDesc: 'See results',
  };
  return {
    zh: { type: OperationContent.type, operation: { ...card, ...zh } },
    en: { type: OperationContent.type, operation: { ...card, ...en } },
  };
}
