import { makeAutoObservable, reaction } from 'mobx';
import { System } from '@/api/client/system';
import type { CooperationData } from '@/api/schema/gen/system/v1/system_pb';
import { CachedQuery } from '@/app/CachedQuery';
import type { Disposer, PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { sessionScoped } from '@/app/session/sessionScoped';
import { texts } from '@/app/texts/texts';
import { peopleOf } from '@/people/People';
import { UserHomeController } from '@/profile/home/UserHomeController';

const ACTIVE = 1;
/** In ms: whoever was away hears of many followers at once, and needs one count. */
const FOLLOWERS_PAUSE = 500;

/** The Me tab: the user's own page with what only he sees of it. */
export class Me implements PageController {
  readonly home: UserHomeController;
  /** There while its page is drawn. */
  scrollToTop?: () => void;
  private readonly cooperation = new CachedQuery(System.getCooperationData);

  constructor(private readonly services: Services) {
    const { currentUser } = services;
    // After a start without the server it may take a while until anybody knows the number.
    this.home = new UserHomeController(services, {
      get userId() {
        return currentUser.userId;
      },
    });
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): Disposer[] {
    void this.showPartner();
    void this.services.currentUser.refreshMemberInfo();
    return [
      ...this.home.ready(),
      reaction(() => texts.language, this.cooperation.load),
      reaction(() => peopleOf(this.services).followerChanges.get(), this.home.loadFollowCounts, {
        delay: FOLLOWERS_PAUSE,
      }),
    ];
  }

  /** A company whose service is recommended just now. */
  get partner(): CooperationData | undefined {
    const { reply } = this.cooperation;
    return reply?.status === ACTIVE ? reply : undefined;
  }

  /** The user comes back to this tab: what he and others have done elsewhere changes his figures and posts. */
  async arrive(): Promise<void> {
    const { homepage, hasFailed } = this.home;
    // The first time it loads anyway.
    if (homepage || hasFailed) await this.home.update();
  }

  private async showPartner(): Promise<void> {
    const { analytics, currentUser } = this.services;
    if (!(await this.cooperation.open())) return;
    analytics.reportAnalyticsEvent('p_health_service', {
      user_id: String(currentUser.userId),
      os: 'Android',
    });
  }
}

export const meOf = sessionScoped((services) => new Me(services));
