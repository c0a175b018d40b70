/*
 * Holds two paged lists of user ids, those followed and the fans, and the selected tab. `listOf`
 * builds both in the same way: a reply passes through `peopleListOptions` with the people store,
 * accounts that have ended are filtered out, and the ids remain as items. `ready` starts the
 * loading and returns the disposers of the subscriptions that keep the lists current.
 */
import { makeAutoObservable } from 'mobx';
import { SnsRelation } from '@/api/client/sns';
import type { GetFollowerReply } from '@/api/schema/gen/sns/v1/sns_pb';
import type { Disposer, PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import { filterDeletedAccounts } from '@/people/filterDeletedAccounts';
import { type People, peopleOf } from '@/people/People';
import { peopleListOptions } from '@/people/peopleListOptions';
import { PagedList } from '@/ui_kit/lists/PagedList';

/** Those whom the user follows, and those who follow him. */
export class Friends implements PageController {
  readonly following: PagedList<number>;
  readonly fans: PagedList<number>;

  constructor(
    private readonly services: Services,
    /** 0 for those whom he follows. */
    public tab: number,
  ) {
    const people = peopleOf(services);
    // The two lists differ in how they part from an ended account: here the user stops following
    // it, while below it is removed from his followers.
    this.following = listOf(people, SnsRelation.getFollowing, (userId) => people.unfollow(userId));
    this.fans = listOf(people, SnsRelation.getFollower, (userId) => people.removeFollower(userId));
    // `autoBind` lets `select` be handed over as a bare callback. With `deep: false` only the
    // references are observed here.
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): Disposer[] {
    const { following, fans, services } = this;
    for (const list of [following, fans]) void list.start();
    return [
      // On his way here, among his fans, or on a page that lies over this one.
      mutationQueueOf(services).onSettled('follow', (userId, { isFollowing }) => {
        // A follow that settled as an unfollow is ignored, and so is a person who is already
        // listed, which saves a request.
        if (isFollowing && !following.items.includes(userId)) void following.prependNew();
      }),
      ...[following, fans].map((list) => services.device.lifecycle.afterLongAway(list.refetchLoaded)),
    ];
  }

  select(tab: number): void {
    this.tab = tab;
  }
}

type Ask = (last: number) => Promise<Pick<GetFollowerReply, 'list' | 'last'> | undefined>;

/**
 * The first page has no cursor, so `last` defaults to 0. In a reply 0 means that nothing follows
 * and becomes `undefined`, while 5 would be the cursor of the next page.
 */
function listOf(people: People, ask: Ask, part: (userId: number) => Promise<boolean>): PagedList<number> {
  return new PagedList<number>({
    ...peopleListOptions(
      people,
      (last = 0) => ask(last),
      (reply) => ({
        items: filterDeletedAccounts(reply, part).map(({ userId }) => userId),
        nextCursor: reply.last || undefined,
      }),
    ),
    key: (userId) => userId,
  });
}
