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
  /**
   * When the latest loaded page of the list was requested. Changes that the user has made since then take
   * precedence over the list.
   */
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
      // Add people to whom the user gives access while this page is open. For example, the user can tap a
      // notification and answer a request for access in the chat.
      this.mutationQueue.onSettled(
        'albumAccess',
        (_, isAllowed) => isAllowed && this.allowedPeople.prependNew(),
      ),
      this.services.device.lifecycle.refreshWhenOutdated(this.allowedPeople.refetchLoaded),
    ];
  }

  /** Removes people from the list if the user has ended their access to the album on another page. */
  onVisible(): undefined {
    const revoked = this.allowedPeople.items.filter((userId) => !this.isAllowed(userId));
    for (const userId of revoked) this.allowedPeople.remove(userId);
  }

  /** Ends a person's access to the album. If the server refuses, the person stays in the list. */
  readonly revoke = async (userId: number, hasLeft?: Promise<unknown>): Promise<void> => {
    const isRevoked = await this.mutationQueue.mutate('albumAccess', userId, { from: true, to: false });
    await hasLeft;
    if (isRevoked) this.allowedPeople.remove(userId);
  };

  private readonly isAllowed = (userId: number) =>
    this.mutationQueue.userValue('albumAccess', userId, { since: this.requestedAt }) ?? true;
}
