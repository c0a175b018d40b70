import { makeAutoObservable } from 'mobx';
import { Search } from '@/api/client/search';
import type { CallingUserInfo } from '@/api/schema/gen/search/v1/search_pb';
import type { GetCallInfoByUserReply } from '@/api/schema/gen/sns/v1/sns_pb';
import type { UserRole } from '@/api/schema/gen/user/v1/user_pb';
import type { Disposer, PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { peopleOf } from '@/people/People';
import { peopleListOptions } from '@/people/peopleListOptions';
import { PagedList } from '@/ui_kit/lists/PagedList';
import { callCountdownOf } from './CallCountdown';
import { openSparkleSheet } from './openSparkleSheet';

/** Lists all users whose Sparkle (a paid promotion of their profile) is running. */
export class SparkleListController implements PageController {
  /** If empty, users of all roles are shown. */
  selectedRoles: readonly UserRole[] = [];
  readonly callingUsers: PagedList<CallingUserInfo>;

  constructor(
    private readonly services: Services,
    private readonly callStatus?: GetCallInfoByUserReply,
  ) {
    this.callingUsers = new PagedList({
      ...peopleListOptions(
        peopleOf(services),
        (page: number = 1) => Search.getCallingList(page, [...this.selectedRoles]),
        // Only an empty page marks the end of the list. A short one doesn't.
        ({ list }, page = 1) => ({ items: list, nextCursor: list.length > 0 ? page + 1 : undefined }),
      ),
      key: ({ userId }) => userId,
    });
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): Disposer[] {
    // Don't load the status if the previous page has already done so.
    if (!this.callStatus) void callCountdownOf(this.services).load();
    void this.callingUsers.start();
    return [this.services.device.lifecycle.refreshWhenOutdated(this.callingUsers.refetchLoaded)];
  }

  /**
   * Offers the user a Sparkle (a paid promotion of their profile). If they start one, the list is refreshed
   * to include them.
   */
  async openOwnSparkle(): Promise<void> {
    await openSparkleSheet(this.services);
    if (callCountdownOf(this.services).isRunning) await this.callingUsers.refresh();
  }

  confirmRoleFilter(roles: readonly UserRole[]): void {
    this.selectedRoles = roles;
    void this.callingUsers.reset();
  }
}
