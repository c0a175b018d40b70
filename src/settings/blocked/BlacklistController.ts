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
import { PagedList, pagedListOptions } from '@/ui_kit/lists/PagedList';
import { openUserPage } from '@/ui_kit/users/openUserPage';

/**
 * The list of blocked people, the latest first. Unblocked people disappear at once, wherever they were
 * unblocked.
 */
export class BlacklistController implements PageController {
  readonly list: PagedList<UserBlacklist>;
  private readonly people: People;
  private readonly mutationQueue: MutationQueue;

  constructor(services: Services) {
    this.people = peopleOf(services);
    this.mutationQueue = mutationQueueOf(services);
    // `People` ignores blocks from a cached reply, because another device may have ended them. This list
    // still shows the people in that reply until the server answers.
    const cachedUsers = new WeakSet<UserBlacklist>();
    const isBlocked = (user: UserBlacklist) =>
      this.people.get(user.userId).isBlocking ||
      (cachedUsers.has(user) &&
        this.mutationQueue.reconcile('block', user.userId, { isBlocking: true }, FROM_CACHE).isBlocking);
    this.list = new PagedList({
      ...pagedListOptions(
        (cursor = 0) => fetchBlockedPeople(this.people, cursor),
        ({ list, last }, _, requestedAt) => {
          if (requestedAt === FROM_CACHE) for (const user of list) cachedUsers.add(user);
          return { items: list, nextCursor: last || undefined };
        },
      ),
      select: (items) => items.filter(isBlocked),
      key: ({ userId }) => userId,
    });
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): void {
    void this.list.start();
  }

  onVisible(): undefined {
    // The user may have blocked more people on pages above this one. These blocks are sent first, so that the
    // server's list includes them.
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
}
