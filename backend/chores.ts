import type { Backend } from './backend';
import { second } from './clock';

/** What happens without anybody's call: reviews get done, and Sparkles end. */
export function startChores(backend: Backend): NodeJS.Timeout {
  return setInterval(() => {
    backend.reviews.work();
    announceResults(backend);
  }, second);
}

/** The notice is the only way to the result of a Sparkle. */
function announceResults({ sparkles, messenger, users }: Backend): void {
  for (const { id, userId } of sparkles.takeEnded()) {
    const zh = users.presence(userId)?.language !== 'en';
    const operation = {
      image: 'call_done',
      title: zh ? '极速呼唤已结束' : 'Your Sparkle has ended',
      content: zh ? '看看这段时间有多少人注意到了你。' : 'See how many people noticed you.',
      buttonDesc: zh ? '查看结果' : 'See results',
      // Spelled like this in the app.
      buttonLink: `quonapp://spotilight?id=${id}`,
    };
    messenger.write('QUON_PUSH_CALL', userId, { type: 21, operation });
  }
}
