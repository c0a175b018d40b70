import type { JsonObject } from '@bufbuild/protobuf';
import { systemAccounts } from '@/im/client/systemAccounts';
import type { Backend } from './backend';
import { second } from './clock';
import type { Language } from './formatting';
import type { Sparkle } from './payments/sparkles';

/** What happens without anybody's call: reviews get done, and Sparkles end. */
export function startJobs(backend: Backend): NodeJS.Timeout {
  return setInterval(() => {
    backend.reviews.work();
    announceResults(backend);
  }, second);
}

function announceResults(backend: Backend): void {
  for (const sparkle of backend.sparkles.takeEnded()) {
    const language = backend.users.presence(sparkle.userId)?.language ?? 'zh';
    backend.messenger.write(systemAccounts.sparkles, sparkle.userId, resultOf(sparkle, language));
  }
}

/** The notice that a Sparkle has ended: the only way to its result. */
export function resultOf({ id }: Sparkle, language: Language): JsonObject {
  const zh = language === 'zh';
  const operation = {
    image: 'call_done',
    title: zh ? '极速呼唤已结束' : 'Your Sparkle has ended',
    content: zh ? '看看这段时间有多少人注意到了你。' : 'See how many people noticed you.',
    buttonDesc: zh ? '查看结果' : 'See results',
    // Spelled like this in the app.
    buttonLink: `quonapp://spotilight?id=${id}`,
  };
  return { type: 21, operation };
}
