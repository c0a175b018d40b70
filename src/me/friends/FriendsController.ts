/*
 * Keeps the state of the friends page: the selected tab and two paged lists of user ids. The lists
 * hold ids only, and the page reads the people themselves from the people store. `ready` starts
 * both lists at once, whichever tab is selected, and then keeps them current after a follow and
 * after a long absence. Deleted accounts are dropped while a reply is turned into items, which
 * also triggers the request that removes them on the server.
 */
import { makeAutoObservable } from 'mobx';
import { SnsRelation } from '@/api/client/sns';
import type { GetFollowerReply } from '@/api/schema/gen/sns/v1/sns_pb';
import type { Disposer, PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import { type People, peopleOf } from '@/people/People';
import { peopleListOptions } from '@/people/peopleListOptions';
import { removeDeletedAccounts } from '@/people/removeDeletedAccounts';
import { PagedList } from '@/ui_kit/lists/PagedList';

/** The people whom the user follows, and the user's followers. */
export class FriendsController implements PageController {
  readonly following: PagedList<number>;
  readonly followers: PagedList<number>;

  constructor(
    private readonly services: Services,
    /** One of `friendsTabs`. */
    public tab: number,
  ) {
    const people = peopleOf(services);
    // Deleted accounts need a different request in each list: `unfollow` here, and
    // `removeFollower` for the followers.
    this.following = makePeopleList(people, SnsRelation.getFollowing, (userId) => people.unfollow(userId));
    this.followers = makePeopleList(people, SnsRelation.getFollower, (userId) =>
      people.removeFollower(userId),
    );
    // `autoBind` is required because the page takes `select` out of the controller and passes it
    // on as a callback.
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): Disposer[] {
    const { following, followers, services } = this;
    for (const list of [following, followers]) void list.start();
    return [
      // Updates the list of followed people when the user follows someone in the list of followers or on
      // another page.
      mutationQueueOf(services).onSettled('follow', (userId, { isFollowing }) => {
        // Only a settled follow of someone not yet listed asks the server for new entries. An
        // unfollow leaves the list as it is, so the row stays in place with its button changed.
        if (isFollowing && !following.items.includes(userId)) void following.prependNew();
      }),
      ...[following, followers].map((list) =>
        services.device.lifecycle.refreshWhenOutdated(list.refetchLoaded),
      ),
    ];
  }

  select(tab: number): void {
    this.tab = tab;
  }
}

type FetchPage = (last: number) => Promise<Pick<GetFollowerReply, 'list' | 'last'> | undefined>;

/**
 * `unfollow` stands for whichever request ends the relation in this list. A `last` of 0 is turned
 * into `undefined`, so that the list stops instead of asking for the first page again.
 */
function makePeopleList(
  people: People,
  fetchPage: FetchPage,
  unfollow: (userId: number) => Promise<boolean>,
): PagedList<number> {
  return new PagedList<number>({
    ...peopleListOptions(
      people,
      (last = 0) => fetchPage(last),
      (reply) => ({
        items: removeDeletedAccounts(reply, unfollow).map(({ userId }) => userId),
        nextCursor: reply.last || undefined,
      }),
    ),
    key: (userId) => userId,
  });
}
