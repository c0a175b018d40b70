import { makeAutoObservable, runInAction } from 'mobx';
import type { SdVisit } from '@/api/schema/gen/sns/v1/sns_pb';
import type { PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import type { Footprint } from '@/app/stores/footprints';
import { visitorList } from '@/people/visitors/visitorList';
import type { PagedList } from '@/ui_kit/lists/PagedList';
import { readVisitedPeople, withoutBlocked } from '../footprints/VisitedPeople';

/** Who has looked at the user's page, and at whose he has looked. */
export class MeVisitors implements PageController {
  tab = 0;
  readonly recent: PagedList<SdVisit>;
  private history?: readonly Footprint<'user'>[] = undefined;
  private isClosed = false;

  constructor(private readonly services: Services) {
    this.recent = visitorList(services, () => this.isClosed);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  async ready(): Promise<void> {
    void this.recent.start();
    const history = await readVisitedPeople(this.services);
    runInAction(() => {
      this.history = history;
    });
  }

  close(): void {
    this.isClosed = true;
  }

  /** Missing until the phone has told. */
  get visited(): readonly Footprint<'user'>[] | undefined {
    return withoutBlocked(this.services, this.history);
  }

  select(tab: number): void {
    this.tab = tab;
  }
}
