import type { JsonObject } from '@bufbuild/protobuf';
import { systemAccounts } from '@/im/client/systemAccounts';
import type { Backend } from './backend';
import { minute, second } from './clock';
import type { Language } from './formatting';
import type { Sparkle } from './payments/sparkles';

/** What happens without anybody's call: reviews get done, Sparkles end, and warnings stay. */
export function startJobs(backend: Backend): void {
  setInterval(() => {
    backend.reviews.work();
    announceResults(backend);
  }, second);
  // Not while somebody is still about to delete them.
  setInterval(() => backend.newKeys.tellAgain(), minute);
}

function announceResults(backend: Backend): void {
  for (const sparkle of backend.sparkles.takeEnded()) {
    backend.messenger.write(systemAccounts.sparkles, sparkle.userId, resultOf(sparkle));
  }
}

/** The notice that a Sparkle has ended: the only way to its result. */
export function resultOf({ id }: Sparkle): Record<Language, JsonObject> {
  // Spelled like this in the app.
  const card = { image: 'call_done', buttonLink: `quonapp://spotilight?id=${id}` };
  const zh = { title: '极速呼唤已结束', content: '看看这段时间有多少人注意到了你。', buttonDesc: '查看结果' };
  const en = {
    title: 'Your Sparkle has ended',
    content: 'See how many people noticed you.',
    buttonDesc: 'See results',
  };
  return {
    zh: { type: 21, operation: { ...card, ...zh } },
    en: { type: 21, operation: { ...card, ...en } },
  };
}
