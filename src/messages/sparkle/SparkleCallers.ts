import { makeAutoObservable, runInAction } from 'mobx';
import { Search } from '@/api/client/search';
import { SnsCall } from '@/api/client/sns';
import type { CallingUserInfo } from '@/api/schema/gen/search/v1/search_pb';
import type { Services } from '@/app/services';
import { inSession, ofSession } from '@/app/session/Session';
import { type CallCountdown, callCountdownOf } from '@/paid/sparkle/CallCountdown';
import { type People, peopleOf } from '@/people/People';

/** Whoever goes to and fro between the tabs asks once. */
const RETRY_DELAY = 5000;

/** Those whose Sparkles run now, as the head of the conversations shows them: the first few, and how many there are. */
export class SparkleCallers {
  callers: readonly CallingUserInfo[] = [];
  count = 0;
  private readonly people: People;
  private readonly countdown: CallCountdown;
  private askedAt = Number.NEGATIVE_INFINITY;

  constructor(services: Services) {
    this.people = peopleOf(services);
    this.countdown = callCountdownOf(services);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  async load(): Promise<void> {
    const now = performance.now();
    if (now - this.askedAt < RETRY_DELAY) return;
    this.askedAt = now;
    const [top, total] = await Promise.all([
      this.people.learnAll(Search.getCallingTop5(), ({ list }) => list),
      SnsCall.getCallCount(),
      this.countdown.load(),
    ]);
    runInAction(() => {
      if (top) this.callers = top.list;
      if (total) this.count = total.count;
    });
  }
}

export const sparkleCallersOf = ofSession((services) => new SparkleCallers(services));

export const useSparkleCallers = inSession(sparkleCallersOf);
