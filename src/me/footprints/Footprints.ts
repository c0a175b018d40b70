import { makeAutoObservable, runInAction } from 'mobx';
import type { PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { type Footprint, readFootprints } from '@/app/stores/footprints';
import { readVisitedPeople } from './VisitedPeople';

/** Everything that the user has opened lately, as the phone keeps it. Each list is missing until it has been read. */
export class Footprints implements PageController {
  tab = 0;
  users?: readonly Footprint<'user'>[] = undefined;
  posts?: readonly Footprint<'post'>[] = undefined;
  places?: readonly Footprint<'club'>[] = undefined;

  constructor(private readonly services: Services) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  async ready(): Promise<void> {
    const [users, posts, places] = await Promise.all([
      readVisitedPeople(this.services),
      readFootprints(this.services, 'post'),
      readFootprints(this.services, 'club'),
    ]);
    runInAction(() => Object.assign(this, { users, posts, places }));
  }

  select(tab: number): void {
    this.tab = tab;
  }
}
