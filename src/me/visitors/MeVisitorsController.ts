import { makeAutoObservable } from 'mobx';
import type { SdVisit } from '@/api/schema/gen/sns/v1/sns_pb';
import type { Disposer, PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { makeVisitorList } from '@/profile/visitors/makeVisitorList';
import type { PagedList } from '@/ui_kit/lists/PagedList';
import { VisitHistory } from '../footprints/VisitHistory';

export const HISTORY_TAB = 1;

/** The people who have visited the user's page, and those whom the user has visited. */
export class MeVisitorsController implements PageController {
  tab = 0;
  readonly visitors: PagedList<SdVisit>;
  readonly history: VisitHistory;

  constructor(
    private readonly services: Services,
    signal: AbortSignal,
  ) {
    this.visitors = makeVisitorList(services, signal);
    this.history = new VisitHistory(services);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): Disposer[] {
    void this.visitors.start();
    void this.history.restore();
    return [this.services.device.lifecycle.refreshWhenOutdated(this.visitors.refetchLoaded)];
  }

  select(tab: number): void {
    this.tab = tab;
    // The user may have opened more profiles from the other tab.
    if (tab === HISTORY_TAB) void this.history.reload();
  }
}
