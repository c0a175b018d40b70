import { makeAutoObservable } from 'mobx';
import type { SdVisit } from '@/api/schema/gen/sns/v1/sns_pb';
import type { Disposer, PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { makeVisitorList } from '@/people/visitors/makeVisitorList';
import type { PagedList } from '@/ui_kit/lists/PagedList';
import { VisitHistory } from '../footprints/VisitHistory';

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

  /** Updates the history when the user returns from a profile that they have opened from here. */
  onVisible(): undefined {
    void this.history.reload();
  }

  select(tab: number): void {
    this.tab = tab;
  }
}
