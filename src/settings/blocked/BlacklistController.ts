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

/** Whom the user blocks, the newest first. Who is let go anywhere in the app leaves the list at once. */
export class BlacklistController implements PageController {
  readonly list: PagedList<UserBlacklist>;
  private readonly people: People;
  private readonly mutationQueue: MutationQueue;

  constructor(services: Services) {
    this.people = peopleOf(services);
    this.mutationQueue = mutationQueueOf(services);
    // The phone's memory fills this list, and blocks nobody elsewhere: another phone may have let him go.
    const remembered = new WeakSet<UserBlacklist>();
    const isBlocked = (user: UserBlacklist) =>
      this.people.get(user.userId).isBlocking ||
      (remembered.has(user) &&
        this.mutationQueue.reconcile('block', user.userId, { isBlocking: true }, FROM_CACHE).isBlocking);
    this.list = new PagedList({
      ...pagedListOptions(
        (cursor = 0) => fetchBlockedPeople(this.people, cursor),
        ({ list, last }, _, requestedAt) => {
          if (requestedAt === FROM_CACHE) for (const user of list) remembered.add(user);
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

  /** Others may have been blocked on the pages that lay over it. The server must have heard of it. */
  onVisible(): undefined {
    if (this.list.loaded) void this.mutationQueue.flush('block').then(this.list.prependNew);
  }

  /** Of somebody whose account has ended nothing is left but his place in this list. */
  async open({ userId }: UserBlacklist): Promise<void> {
    if (!this.people.get(userId).isDeleted) {
      await openUserPage({ userId });
      return;
    }
    const isUnwanted = await showConfirmDialog({
      title: t('userUnavailable'),
      content: t('removeBlockedQuestion'),
    });
    if (isUnwanted) await this.people.unblock(userId);
  }
}
