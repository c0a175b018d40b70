import { autorun, compareStructural, observable, runInAction } from 'mobx';
import { isFromCache } from '@/api/client/callApi';
import type { GetProfileReply } from '@/api/schema/gen/user/v1/user_pb';
import { sessionHook, sessionScoped } from '@/app/session/sessionScoped';
import { EntityStore } from '@/app/sync/EntityStore';
import { FROM_CACHE, nextTimestamp } from '@/app/sync/logicalClock';
import { MutationQueue, mutationQueueOf } from '@/app/sync/MutationQueue';
import type { Value } from '@/app/sync/mutations';
import {
  emptyPerson,
  type Person,
  type PersonEntity,
  type PersonReply,
  personEntityOf,
  personOf,
} from './Person';

/** His user id, or his IM uid as long as no more is known. */
type Key = number | string;

const identity = (changes: PersonEntity) => changes;

/** What the user does to a relation. A block parts both, whatever else is under way. */
const relations = { follow: identity, removeFollower: identity, alias: identity, block: identity };
type Relation = keyof typeof relations;

/** What only the server can say: what hides somebody or his album, and whether he is here now. */
const neverFromCache = [
  'isBlocking',
  'isBlocked',
  'isInvalid',
  'isShut',
  'albumPermission',
  'isOnline',
  'onlineTime',
] as const;

/**
 * Everybody whom the app has heard of, each once. Lists, posts and chats hold ids; a view that reads somebody here
 * is drawn anew when he changes, and only then. What the user does to a relation shows everywhere at once.
 */
export class People {
  /** Grows when the user begins or ceases to follow somebody: for those who remember what that decides. */
  readonly followChanges = observable.box(0);
  /** Grows when somebody begins or ceases to follow the user. */
  readonly followerChanges = observable.box(0);
  /** Whom the user blocks, or who can't be visited, as far as he has been met. */
  readonly hidden = observable.set<Key>();
  private readonly entities: EntityStore<Key, PersonEntity>;
  private readonly persons = observable.map<Key, Person>([], { deep: false });
  private readonly userIds = observable.map<string, number>();
  private readonly listeners = new Set<(person: Person) => void>();
  private readonly disposeProfileSync: () => void;

  constructor(
    private readonly self: { readonly userId: number; readonly profile?: GetProfileReply },
    private readonly mutationQueue = new MutationQueue(),
  ) {
    this.entities = new EntityStore(mutationQueue, relations, this.show);
    // It may be about somebody of whom this run of the app hasn't heard.
    for (const name of Object.keys(relations) as Relation[])
      mutationQueue.subscribe(name, (userId, { imUid }: PersonEntity) => this.merge({ userId, imUid }));
    this.disposeProfileSync = autorun(() => {
      if (!self.profile?.userId) return;
      const { userId, imUid, nickname, avatar, vipLevel, showVip, isVerified } = self.profile;
      this.merge({ userId, imUid, nickname, avatar, vipLevel, showVip, isVerified });
    });
  }

  end(): void {
    this.disposeProfileSync();
  }

  get(userId: number): Person {
    return this.persons.get(userId) ?? { ...emptyPerson, userId, isSelf: userId === this.self.userId };
  }

  getByImUid(imUid: string): Person {
    return this.persons.get(this.userIds.get(imUid) ?? imUid) ?? { ...emptyPerson, imUid };
  }

  /** Takes in the people of a reply: `people.mergeReply(SnsRelation.getFollower(last), ({ list }) => list)`. */
  async mergeReply<Reply>(
    request: Promise<Reply | undefined>,
    peopleIn: (reply: Reply) => readonly PersonReply[],
  ): Promise<Reply | undefined> {
    const requestedAt = nextTimestamp();
    const reply = await request;
    if (reply) {
      runInAction(() => {
        for (const person of peopleIn(reply))
          this.mergeListed(person, isFromCache(reply) ? FROM_CACHE : requestedAt);
      });
    }
    return reply;
  }

  /** Whether one of them is somebody of whom there is nothing to see: lists leave him out. */
  isHidden(...userIds: number[]): boolean {
    return this.hidden.size > 0 && userIds.some((userId) => this.hidden.has(userId));
  }

  /**
   * Takes in what somebody was told to be: a record of any reply, with his user id or his IM uid. `requestedAt` is the
   * timestamp of the question; what was only `FROM_CACHE` on the phone fills gaps, and never says that somebody is gone,
   * blocked or online.
   */
  merge(reply: PersonReply, requestedAt = nextTimestamp()): void {
    const entity = personEntityOf(reply);
    const key = this.keyOf(entity);
    if (!key) return;
    if (requestedAt === FROM_CACHE) for (const field of neverFromCache) delete entity[field];
    // The user may just have turned his own badge on or off.
    const { profile } = this.self;
    if (profile && key === profile.userId) Object.assign(entity, { showVip: profile.showVip });
    // Others tell only whether he is there: when he was, as an older one said, holds no more once he has come or gone.
    if (entity.isOnline !== undefined && entity.isOnline !== this.entities.get(key)?.isOnline)
      Object.assign(entity, { onlineTime: reply.onlineTime ?? '' });
    this.entities.merge(key, entity, requestedAt);
  }

  /** The same for somebody who stands in a list, or has a post there: he can be visited again. */
  mergeListed(reply: PersonReply, requestedAt: number): void {
    this.merge({ isShut: false, ...reply }, requestedAt);
  }

  /** For what has just happened, whoever did it: a stale reply doesn't undo it. */
  patch({ userId = 0, imUid = '', ...changes }: PersonReply): void {
    const key = this.keyOf({ userId, imUid });
    if (key) this.entities.patch(key, personEntityOf(changes));
  }

  /** Somebody has begun or ceased to follow the user. */
  setFollower(imUid: string, isFollower: boolean): void {
    this.patch({ imUid, isFollower });
    runInAction(() => this.followerChanges.set(this.followerChanges.get() + 1));
  }

  /** Tells of everybody who changes, with what he is now. */
  listen(listener: (person: Person) => void): () => void {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  }

  // What the user does. Each shows at once, goes back when the server refuses, and then answers false: the user has
  // been told why.

  follow(userId: number): Promise<boolean> {
    return this.change('follow', userId, { isFollowing: true });
  }

  unfollow(userId: number): Promise<boolean> {
    return this.change('follow', userId, { isFollowing: false });
  }

  removeFollower(userId: number): Promise<boolean> {
    return this.change('removeFollower', userId, { isFollower: false });
  }

  /** Neither follows the other any more. */
  block(userId: number): Promise<boolean> {
    return this.change('block', userId, { isBlocking: true, isFollowing: false, isFollower: false });
  }

  unblock(userId: number): Promise<boolean> {
    return this.change('block', userId, { isBlocking: false });
  }

  /** An empty alias gives him his own name back. */
  setAlias(userId: number, alias: string): Promise<boolean> {
    return this.change('alias', userId, { alias });
  }

  private change<Name extends Relation>(name: Name, userId: number, changes: Value<Name>): Promise<boolean> {
    const person = this.get(userId);
    const before = Object.keys(changes).map((field) => [field, person[field as keyof Person]]);
    // The next run of the app may not know him.
    const value = person.imUid ? { ...changes, imUid: person.imUid } : changes;
    return this.mutationQueue.mutate(name, userId, value, Object.fromEntries(before));
  }

  /** Joins what was known by the IM uid alone to the person, once both are told. */
  private keyOf({ userId = 0, imUid = '' }: PersonEntity): Key {
    if (!userId) return this.userIds.get(imUid) ?? imUid;
    if (imUid && !this.userIds.has(imUid)) {
      runInAction(() => this.userIds.set(imUid, userId));
      const apart = this.entities.get(imUid);
      if (apart) this.entities.merge(userId, { ...apart, userId });
    }
    return userId;
  }

  /** What is told for the first time, but looks as before, draws nothing anew. */
  private readonly show = (key: Key, entity: PersonEntity): void => {
    const before = this.persons.get(key);
    const person = personOf(entity, this.self.userId);
    if (compareStructural(before, person)) return;
    this.persons.set(key, person);
    if (person.isBlocking || person.isInvalid || person.isShut) this.hidden.add(key);
    else this.hidden.delete(key);
    if (before && before.isFollowing !== person.isFollowing) {
      this.followChanges.set(this.followChanges.get() + 1);
    }
    for (const listener of this.listeners) listener(person);
  };
}

export const peopleOf = sessionScoped(
  (services) => new People(services.currentUser, mutationQueueOf(services)),
);

export const usePeople = sessionHook(peopleOf);
