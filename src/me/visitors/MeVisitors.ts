/*
 * Drives a view with two tabs: a paged visitor list and a history read from stored footprints.
 * `ready` starts both reads without waiting, so neither holds up the other, and `select` reads the
 * history again when its tab opens. Both history reads end in `showHistory`, which replaces the
 * list as a whole.
 */
import { makeAutoObservable, runInAction } from 'mobx';
import type { SdVisit } from '@/api/schema/gen/sns/v1/sns_pb';
import type { Disposer, PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { type Footprint, readFootprints } from '@/app/stores/footprints';
import { makeVisitorList } from '@/people/visitors/makeVisitorList';
import type { PagedList } from '@/ui_kit/lists/PagedList';
import { readVisitedPeople, withoutGone } from '../footprints/VisitedPeople';

const HISTORY = 1;

/** Who has looked at the user's page, and at whose he has looked. */
export class MeVisitors implements PageController {
  tab = 0;
  readonly recent: PagedList<SdVisit>;
  /**
   * The explicit initial value creates the property before `makeAutoObservable` runs, which can
   * only observe what exists by then.
   */
  private history?: readonly Footprint<'user'>[] = undefined;

  constructor(
    private readonly services: Services,
    signal: AbortSignal,
  ) {
    this.recent = makeVisitorList(services, signal);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): Disposer[] {
    void this.recent.start();
    void this.showHistory(readVisitedPeople(this.services));
    return [this.services.device.lifecycle.afterLongAway(this.recent.refetchLoaded)];
  }

  /** Missing until the phone has told. */
  get visited(): readonly Footprint<'user'>[] | undefined {
    return withoutGone(this.services, this.history);
  }

  select(tab: number): void {
    this.tab = tab;
    // He may just have been with one of his visitors.
    if (tab === HISTORY) void this.showHistory(readFootprints(this.services, 'user'));
  }

  private async showHistory(read: Promise<readonly Footprint<'user'>[]>): Promise<void> {
    const history = await read;
    // Code after an `await` no longer runs inside the MobX action, so the assignment needs its
    // own.
    runInAction(() => {
      this.history = history;
    });
  }
}
