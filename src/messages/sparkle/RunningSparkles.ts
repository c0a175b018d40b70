/*
 * Loads the first running Sparkles, their total number and the user's own countdown side by side,
 * in one object per session. Views go through load(), which limits how often requests are sent and
 * hands back the latest promise in between. A settled 'block' mutation calls reload() directly, so
 * it isn't held back by that limit.
 */
import { makeAutoObservable, runInAction } from 'mobx';
import { Search } from '@/api/client/search';
import { SnsCall } from '@/api/client/sns';
import type { CallingUserInfo } from '@/api/schema/gen/search/v1/search_pb';
import type { Services } from '@/app/services';
import { sessionHook, sessionScoped } from '@/app/session/sessionScoped';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import { type CallCountdown, callCountdownOf } from '@/paid/sparkle/CallCountdown';
import { peopleOf } from '@/people/People';
import { peopleListOptions } from '@/people/peopleListOptions';
import { PagedList } from '@/ui_kit/lists/PagedList';

/** Switching between the tabs doesn't reload the people more often than this. */
const MIN_RELOAD_INTERVAL_MS = 5000;

/** The people at the top of the Messages tab, whose Sparkle (a paid promotion) is running. */
export class RunningSparkles {
  readonly list: PagedList<CallingUserInfo>;
  count = 0;
  private readonly countdown: CallCountdown;
  private requestedAt = Number.NEGATIVE_INFINITY;
  private loading = Promise.resolve();

  constructor(services: Services) {
    this.list = new PagedList(
      peopleListOptions(peopleOf(services), Search.getCallingTop5, ({ list }) => ({ items: list })),
    );
    this.countdown = callCountdownOf(services);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
    // The server doesn't count blocked people.
    mutationQueueOf(services).onSettled('block', this.reload);
  }

  load(): Promise<void> {
    const now = Date.now();
    // The first call passes because the distance to minus infinity is infinite. A call 3000 ms
    // after the last one gets the earlier promise, unless the list has failed. Math.abs also lets
    // a reload through when the clock was set back by 5 s or more.
    if (Math.abs(now - this.requestedAt) >= MIN_RELOAD_INTERVAL_MS || this.list.failed) {
      this.requestedAt = now;
      this.loading = this.reload();
    }
    return this.loading;
  }

  private async reload(): Promise<void> {
    const [total] = await Promise.all([SnsCall.getCallCount(), this.list.refresh(), this.countdown.load()]);
    runInAction(() => {
      // Without a reply, the last known number stays.
      if (total) this.count = total.count;
    });
  }
}

export const runningSparklesOf = sessionScoped((services) => new RunningSparkles(services));

export const useRunningSparkles = sessionHook(runningSparklesOf);
