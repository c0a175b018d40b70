import { makeAutoObservable } from 'mobx';
import type { UserBlacklist } from '@/api/schema/gen/sns/v1/sns_pb';
import type { PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { FROM_CACHE } from '@/app/sync/logicalClock';
import { type MutationQueue, mutationQueueOf } from '@/app/sync/MutationQueue';
import { t } from '@/app/texts/texts';
import { fetchBlockedPeople } from '@/people/BlockList';
import { type People, peopleOf } from '@/people/People';
import { showConfirmDialog } from '@/ui_kit/dialogs/showConfirmDialog';
import { PagedList } from '@/ui_kit/lists/PagedList';
import { pagedListOptions } from '@/ui_kit/lists/pagedListOptions';
import { openUserPage } from '@/ui_kit/users/openUserPage';

type BlockedUser = UserBlacklist & { isFromCache: boolean };

/**
 * The list of blocked people, most recently blocked first. People disappear from the list as soon as they are
 * unblocked, even on another page.
 */
export class BlacklistController implements PageController {
  readonly list: PagedList<BlockedUser>;
  private readonly people: People;
  private readonly mutationQueue: MutationQueue;

  constructor(services: Services) {
    this.people = peopleOf(services);
    this.mutationQueue = mutationQueueOf(services);
    this.list = new PagedList({
      ...pagedListOptions(
        (cursor = 0) => fetchBlockedPeople(this.people, cursor),
        ({ list, last }, _, requestedAt) => ({
          items: list.map((user) => ({ ...user, isFromCache: requestedAt === FROM_CACHE })),
          nextCursor: last || undefined,
        }),
      ),
      select: (items) => items.filter((user) => this.isStillBlocked(user)),
      key: ({ userId }) => userId,
    });
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): void {
    void this.list.start();
  }

  onVisible(): undefined {
    // The user may have blocked someone on another page. Send pending blocks first, so that the server's list
    // includes that person.
    if (this.list.loaded) void this.mutationQueue.flush('block').then(this.list.prependNew);
  }

  /**
   * Opens a blocked person's page. Deleted accounts have no page, so the app offers to remove them from the
   * list.
   */
  async open({ userId }: UserBlacklist): Promise<void> {
    if (!this.people.get(userId).isDeleted) {
      await openUserPage({ userId });
      return;
    }
    const isConfirmed = await showConfirmDialog({
      title: t('userUnavailable'),
      content: t('removeBlockedQuestion'),
    });
    if (isConfirmed) await this.people.unblock(userId);
  }

  /**
   * Whether to show a person in the list. People from the cached list stay visible until the server answers,
   * unless the user has unblocked them on this phone.
   */
  private isStillBlocked({ userId, isFromCache }: BlockedUser): boolean {
    if (this.people.get(userId).isBlocking) return true;
    const isUnblocked = this.mutationQueue.userValue('block', userId)?.isBlocking === false;
    return isFromCache && !isUnblocked;
  }
}
