import { makeAutoObservable } from 'mobx';
import type { SdVisit } from '@/api/schema/gen/sns/v1/sns_pb';
import type { Disposer, PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { type Footprint, readFootprints } from '@/app/stores/footprints';
import { makeVisitorList } from '@/people/visitors/makeVisitorList';
import type { PagedList } from '@/ui_kit/lists/PagedList';
import { restoreVisitedPeople, withoutHidden } from '../footprints/VisitedPeople';

export const HISTORY_TAB = 1;

/** The people who have visited the user's page, and those whom the user has visited. */
export class MeVisitorsController implements PageController {
  tab = 0;
  readonly visitors: PagedList<SdVisit>;
  private storedHistory?: readonly Footprint<'user'>[] = undefined;

  constructor(
    private readonly services: Services,
    signal: AbortSignal,
  ) {
    this.visitors = makeVisitorList(services, signal);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): Disposer[] {
    void this.visitors.start();
    void restoreVisitedPeople(this.services).then(this.setHistory);
    return [this.services.device.lifecycle.refreshWhenOutdated(this.visitors.refetchLoaded)];
  }

  /** Undefined until the list has been read from the phone. */
  get visited(): readonly Footprint<'user'>[] | undefined {
    return withoutHidden(this.services, this.storedHistory);
  }

  select(tab: number): void {
    this.tab = tab;
    // Reads the history again, because the user may have opened more profiles from the other tab.
    if (tab === HISTORY_TAB) void readFootprints(this.services, 'user').then(this.setHistory);
  }

  private setHistory(history: readonly Footprint<'user'>[]): void {
    this.storedHistory = history;
  }
}
