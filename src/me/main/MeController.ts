import { makeAutoObservable, reaction } from 'mobx';
import { createRef } from 'react';
import { System } from '@/api/client/system';
import type { CooperationData } from '@/api/schema/gen/system/v1/system_pb';
import { CachedQuery } from '@/app/CachedQuery';
import type { Disposer, PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { sessionScoped } from '@/app/session/sessionScoped';
import { texts } from '@/app/texts/texts';
import { peopleOf } from '@/people/People';
import { UserHomeController } from '@/profile/home/UserHomeController';

const ACTIVE_STATUS = 1;
/**
 * After a reconnect, many new followers may be reported at once. This delay combines the requests for the
 * follower count into one.
 */
const FOLLOWER_COUNT_DELAY_MS = 500;

/**
 * Controls the Me tab. `home` loads the profile and the posts, as on the user's own page. The tab also shows
 * content that only the user can see.
 */
export class MeController implements PageController {
  readonly home: UserHomeController;
  /** The tab's scrolling element. Its `current` is null until the tab has been rendered. */
  readonly scroller = createRef<HTMLDivElement>();
  private readonly partnerQuery = new CachedQuery(System.getCooperationData);

  constructor(private readonly services: Services) {
    const { currentUser } = services;
    // Use a getter, because the user id may still be unknown at this point if the app was started offline.
    this.home = new UserHomeController(services, {
      get userId() {
        return currentUser.userId;
      },
    });
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): Disposer[] {
    void this.loadPartner();
    void this.services.currentUser.refreshMemberInfo();
    return [
      ...this.home.ready(),
      reaction(() => texts.language, this.partnerQuery.load),
      reaction(() => peopleOf(this.services).followerChanges.get(), this.home.followCounts.load, {
        delay: FOLLOWER_COUNT_DELAY_MS,
      }),
    ];
  }

  /** The company whose service the Me tab promotes. Undefined while there is no promotion. */
  get partner(): CooperationData | undefined {
    const { reply } = this.partnerQuery;
    return reply?.status === ACTIVE_STATUS ? reply : undefined;
  }

  /**
   * Loads the promotion and the user's bio before the tab opens. Otherwise they would appear later and move the
   * posts.
   */
  async preload(): Promise<void> {
    const { partnerQuery } = this;
    const { profile } = this.home;
    await Promise.all([partnerQuery.restore(), profile.restore()]);
    // Right after a login, nothing is cached.
    await Promise.all([partnerQuery.reply ?? partnerQuery.load(), profile.details ?? profile.visit()]);
  }

  scrollToTop(): void {
    this.scroller.current?.scrollTo({ top: 0, behavior: 'smooth' });
  }

  /** Updates the follower counts and the posts when the user returns to this tab. */
  async refresh(): Promise<void> {
    const { profile } = this.home;
    const isFirstLoadRunning = !profile.details && !profile.hasFailed;
    if (!isFirstLoadRunning) await this.home.refresh();
  }

  private async loadPartner(): Promise<void> {
    const { analytics, currentUser } = this.services;
    if (!(await this.partnerQuery.open())) return;
    analytics.reportAnalyticsEvent('p_health_service', {
      user_id: String(currentUser.userId),
      os: 'Android',
    });
  }
}

export const meOf = sessionScoped((services) => new MeController(services));
