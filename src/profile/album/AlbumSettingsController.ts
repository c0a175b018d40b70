import { UserAlbumPermission } from '@/api/client/user';
import type { Disposer, PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { FROM_CACHE } from '@/app/sync/logicalClock';
import { type MutationQueue, mutationQueueOf } from '@/app/sync/MutationQueue';
import { peopleOf } from '@/people/People';
import { peopleListOptions } from '@/people/peopleListOptions';
import { PagedList } from '@/ui_kit/lists/PagedList';

/** Manages the list of people who may see the private album while it isn't open to everybody. */
export class AlbumSettingsController implements PageController {
  readonly allowedPeople: PagedList<number>;
  private readonly mutationQueue: MutationQueue;
  /** When the latest page of the list was requested. */
  private requestedAt = FROM_CACHE;

  constructor(private readonly services: Services) {
    this.mutationQueue = mutationQueueOf(services);
    this.allowedPeople = new PagedList({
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
    void this.allowedPeople.start();
    return [
      // Adds people who get access while this page is open, for example in a chat that the user has opened
      // from a notification.
      this.mutationQueue.onSettled(
        'albumAccess',
        (_, isAllowed) => isAllowed && this.allowedPeople.prependNew(),
      ),
      this.services.device.lifecycle.refreshWhenOutdated(this.allowedPeople.refetchLoaded),
    ];
  }

  /** Removes people whose access the user has ended on another page. */
  onVisible(): undefined {
    const revoked = this.allowedPeople.items.filter((userId) => !this.isAllowed(userId));
    for (const userId of revoked) this.allowedPeople.remove(userId);
  }

  /** Ends a person's access. If the server refuses, the person stays in the list. */
  readonly revoke = async (userId: number, hasLeft?: Promise<unknown>): Promise<void> => {
    const isRevoked = await this.mutationQueue.mutate('albumAccess', userId, { from: true, to: false });
    await hasLeft;
    if (isRevoked) this.allowedPeople.remove(userId);
  };

  private readonly isAllowed = (userId: number) =>
    this.mutationQueue.reconcile('albumAccess', userId, true, this.requestedAt);
}
