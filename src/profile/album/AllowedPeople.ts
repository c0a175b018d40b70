import { UserAlbumPermission } from '@/api/client/user';
import type { Disposer, PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { FROM_CACHE } from '@/app/sync/logicalClock';
import { type MutationQueue, mutationQueueOf } from '@/app/sync/MutationQueue';
import { peopleOf } from '@/people/People';
import { peopleListOptions } from '@/people/peopleListOptions';
import { PagedList } from '@/ui_kit/lists/PagedList';

/** Who may look into the private album while it isn't open to everybody. */
export class AllowedPeople implements PageController {
  readonly list: PagedList<number>;
  private readonly mutationQueue: MutationQueue;
  /** When the server was asked last. */
  private requestedAt = FROM_CACHE;

  constructor(private readonly services: Services) {
    this.mutationQueue = mutationQueueOf(services);
    this.list = new PagedList({
      ...peopleListOptions(
        peopleOf(services),
        (last = 0) => UserAlbumPermission.getAllowedUserList(last),
        ({ list, nextLast }, _, requestedAt) => {
          this.requestedAt = Math.max(this.requestedAt, requestedAt);
          const items = list.map(({ userId }) => userId).filter(this.isAllowed);
          return { items, nextCursor: nextLast || undefined };
        },
      ),
      key: (userId) => userId,
    });
  }

  ready(): Disposer[] {
    void this.list.start();
    return [
      // Somebody may ask for the album while this page is open, and be let in from his chat.
      this.mutationQueue.onSettled('albumAccess', (_, isAllowed) => isAllowed && this.list.prependNew()),
      this.services.device.lifecycle.afterLongAway(this.list.refetchLoaded),
    ];
  }

  /** On somebody's page the album may have been closed to him. */
  onVisible(): undefined {
    const closed = this.list.items.filter((userId) => !this.isAllowed(userId));
    for (const userId of closed) this.list.remove(userId);
  }

  /** He stays in the list when the server refuses: he can still see the photos. */
  async revoke(userId: number, hasLeft?: Promise<unknown>): Promise<void> {
    const isRevoked = await this.mutationQueue.mutate('albumAccess', userId, false, true);
    await hasLeft;
    if (isRevoked) this.list.remove(userId);
  }

  private readonly isAllowed = (userId: number) =>
    this.mutationQueue.reconcile('albumAccess', userId, true, this.requestedAt);
}
