import { makeAutoObservable } from 'mobx';
import { SnsVisit } from '@/api/client/sns';
import type { SdVisit } from '@/api/schema/gen/sns/v1/sns_pb';
import { CachedQuery } from '@/app/CachedQuery';
import type { Disposer, PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { makeVisitorList } from '@/profile/visitors/makeVisitorList';
import { switchesOf } from '@/settings/switches/AccountSwitches';
import type { PagedList } from '@/ui_kit/lists/PagedList';

/** The people who have visited the user's profile, and how many there were this month. */
export class Visitors implements PageController {
  readonly list: PagedList<SdVisit>;
  readonly statistics = new CachedQuery(SnsVisit.getStatistics);

  constructor(
    private readonly services: Services,
    signal: AbortSignal,
  ) {
    this.list = makeVisitorList(services, signal, () => void this.statistics.load());
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): Disposer[] {
    void this.list.start();
    void this.statistics.restore();
    return [this.services.device.lifecycle.refreshWhenOutdated(this.list.refetchLoaded)];
  }

  /** Whether the user can visit other profiles without appearing in their lists of visitors. */
  get isIncognito(): boolean | undefined {
    return switchesOf(this.services).isOn('StealthMode');
  }

  setIncognito(isOn: boolean): void {
    switchesOf(this.services).turn('StealthMode', isOn);
  }
}
