import { makeAutoObservable, runInAction } from 'mobx';
import { keptReply } from '@/api/client/callApi';
import { SnsVisit } from '@/api/client/sns';
import type { GetVisitStatisticsReply, SdVisit } from '@/api/schema/gen/sns/v1/sns_pb';
import type { Ending, PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { visitorList } from '@/people/visitors/visitorList';
import { switchesOf } from '@/settings/switches/AccountSwitches';
import type { PagedList } from '@/ui_kit/lists/PagedList';

/** Who has looked at the user's page, and how many they are. */
export class Visitors implements PageController {
  readonly list: PagedList<SdVisit>;
  /** Nothing until the phone or the server has told. */
  statistics?: GetVisitStatisticsReply = undefined;
  hasFailed = false;

  constructor(
    private readonly services: Services,
    signal: AbortSignal,
  ) {
    this.list = visitorList(services, signal);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): Ending[] {
    void this.list.start();
    void this.loadStatistics();
    void this.restoreStatistics();
    const { lifecycle } = this.services.device;
    return [lifecycle.afterLongAway(this.list.renew), lifecycle.afterLongAway(this.loadStatistics)];
  }

  /** Whether the user himself looks at others unseen. */
  get isIncognito(): boolean | undefined {
    return switchesOf(this.services).isOn('StealthMode');
  }

  turnIncognito(isOn: boolean): void {
    switchesOf(this.services).turn('StealthMode', isOn);
  }

  async loadStatistics(): Promise<void> {
    this.hasFailed = false;
    const statistics = await SnsVisit.getStatistics();
    runInAction(() => {
      this.statistics = statistics ?? this.statistics;
      this.hasFailed = !statistics;
    });
  }

  private async restoreStatistics(): Promise<void> {
    const kept = await keptReply(SnsVisit.getStatistics);
    runInAction(() => {
      this.statistics ??= kept;
    });
  }
}
