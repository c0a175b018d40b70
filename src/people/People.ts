import { autorun, compareStructural, observable, runInAction } from 'mobx';
import { isFromCache } from '@/api/client/cachedReply';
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
  toPerson,
  toPersonEntity,
} from './Person';

/** The user id, or the IM uid while the user id is unknown. */
type Key = number | string;

/** An optimistic update for mutations whose value already consists of the changed fields. */
const toChanges = (value: PersonEntity) => value;

/**
 * The user's changes to a relation, in the order in which they are applied before the server confirms them.
 * `block` comes last, so that it overrides a pending `follow`.
 */
const relationUpdates = {
  follow: toChanges,
  removeFollower: toChanges,
  alias: toChanges,
  block: toChanges,
};
type RelationMutation = keyof typeof relationUpdates;

/**
 * `merge` ignores these fields of cached replies. An outdated value could, for example, make a blocked person
 * visible again.
 */
const uncachedFields = [
  'isBlocking',
  'isBlocked',
  'isDeleted',
  'isUnavailable',
  'albumPermission',
  'isOnline',
  'onlineTime',
] as const;

/**
 * Stores all people whom the app knows, one record per person. Lists, posts and chats contain only ids, so a
 * change to a person is visible everywhere immediately. A view re-renders only if a person that it reads has
 * changed.
 *
 * An entity combines the server's data about a person with the user's pending changes. The `Person` that
 * views read is derived from it.
 */
export class People {
  /** Increases whenever the user follows or unfollows somebody. */
  readonly followChanges = observable.box(0);
  /** Increases whenever somebody follows or unfollows the user. */
  readonly followerChanges = observable.box(0);
  /** People whom the user blocks or whose account is unavailable. Lists don't show these people. */
  readonly hidden = observable.set<Key>();
  private readonly entities: EntityStore<Key, PersonEntity>;
  private readonly persons = observable.map<Key, Person>([], { deep: false });
  private readonly userIds = observable.map<string, number>();
  private readonly listeners = new Set<(person: Person) => void>();
  private readonly disposeProfileSync: () => void;

  constructor(
    private readonly currentUser: { readonly userId: number; readonly profile?: GetProfileReply },
    private readonly mutationQueue = new MutationQueue(),
  ) {
    this.entities = new EntityStore(
      mutationQueue,
      { ...relationUpdates, background: (backgroundImage) => ({ backgroundImage }) },
      this.updatePerson,
    );
    // A change from an earlier run of the app may still be pending, and concern a person who has no record
    // yet. Creating the record applies the change.
    for (const name of Object.keys(relationUpdates) as RelationMutation[])
      mutationQueue.subscribe(name, (userId, { imUid }: PersonEntity) => this.merge({ userId, imUid }));
    this.disposeProfileSync = autorun(() => {
      if (!currentUser.profile?.userId) return;
      const { userId, imUid, nickname, avatar, vipLevel, showVip, isVerified } = currentUser.profile;
      this.merge({ userId, imUid, nickname, avatar, vipLevel, showVip, isVerified });
    });
  }

  end(): void {
    this.disposeProfileSync();
  }

  get(userId: number): Person {
    return this.persons.get(userId) ?? { ...emptyPerson, userId, isSelf: userId === this.currentUser.userId };
  }

  getByImUid(imUid: string): Person {
    return this.persons.get(this.userIds.get(imUid) ?? imUid) ?? { ...emptyPerson, imUid };
  }

  /**
   * Stores the people from a reply. Example:
   * `people.mergeReply(SnsRelation.getFollower(last), ({ list }) => list)`
   */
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

  /** Returns whether any of these people is hidden from lists. */
  isHidden(...userIds: number[]): boolean {
    return this.hidden.size > 0 && userIds.some((userId) => this.hidden.has(userId));
  }

  /**
   * Merges a person from any reply that contains a user id or an IM uid. `requestedAt` is the timestamp from
   * before the request. A cached reply (`FROM_CACHE`) only fills missing fields, and can't mark a person as
   * deleted, blocked or online.
   */
  merge(reply: PersonReply, requestedAt = nextTimestamp()): void {
    let entity = toPersonEntity(reply);
    const key = this.keyOf(entity);
    if (!key) return;
    this.linkIds(entity);
    if (requestedAt === FROM_CACHE) for (const field of uncachedFields) delete entity[field];

    // Ignores the reply's `showVip` for the signed-in user, who may have changed this setting after the
    // request was sent.
    const { profile } = this.currentUser;
    if (profile && key === profile.userId) entity = { ...entity, showVip: profile.showVip };

    // Clears a label such as "3 hr ago" from an earlier reply if this reply contains only `isOnline`.
    const wasOnline = this.entities.get(key)?.isOnline;
    if (entity.isOnline !== undefined && entity.isOnline !== wasOnline)
      entity = { ...entity, onlineTime: reply.onlineTime ?? '' };
    this.entities.merge(key, entity, requestedAt);
  }

  /**
   * Merges a person from a list of people or posts. Lists contain only available accounts, so `isUnavailable`
   * is false by default.
   */
  mergeListed(reply: PersonReply, requestedAt: number): void {
    this.merge({ isUnavailable: false, ...reply }, requestedAt);
  }

  /** Applies a change that has just happened. Replies to earlier requests can't overwrite it. */
  patch({ userId = 0, imUid = '', ...changes }: PersonReply): void {
    this.linkIds({ userId, imUid });
    const key = this.keyOf({ userId, imUid });
    if (key) this.entities.patch(key, toPersonEntity(changes));
  }

  setFollower(imUid: string, isFollower: boolean): void {
    this.patch({ imUid, isFollower });
    runInAction(() => this.followerChanges.set(this.followerChanges.get() + 1));
  }

  /** Calls the listener whenever the data of a person changes. */
  subscribe(listener: (person: Person) => void): () => void {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  }

  // The following methods change the person before the server answers. If the server refuses the change, the
  // app shows the reason and rolls the change back, and the method resolves to false.

  follow(userId: number): Promise<boolean> {
    return this.mutate('follow', userId, { isFollowing: true });
  }

  unfollow(userId: number): Promise<boolean> {
    return this.mutate('follow', userId, { isFollowing: false });
  }

  removeFollower(userId: number): Promise<boolean> {
    return this.mutate('removeFollower', userId, { isFollower: false });
  }

  /** Blocks a person. This also ends following in both directions. */
  block(userId: number): Promise<boolean> {
    return this.mutate('block', userId, { isBlocking: true, isFollowing: false, isFollower: false });
  }

  unblock(userId: number): Promise<boolean> {
    return this.mutate('block', userId, { isBlocking: false });
  }

  /** An empty alias restores the person's nickname. */
  setAlias(userId: number, alias: string): Promise<boolean> {
    return this.mutate('alias', userId, { alias });
  }

  private mutate<Name extends RelationMutation>(
    name: Name,
    userId: number,
    changes: Value<Name>,
  ): Promise<boolean> {
    const person = this.get(userId);
    const previousValues = Object.keys(changes).map((field) => [field, person[field as keyof Person]]);
    // Some of the server's methods need the IM uid. If this change is sent only after a restart, the app may
    // not know the IM uid yet. `BlockList` needs it as well, also when the server refuses the change.
    const ids = person.imUid ? { imUid: person.imUid } : {};
    return this.mutationQueue.mutate(name, userId, {
      from: { ...Object.fromEntries(previousValues), ...ids },
      to: { ...changes, ...ids },
    });
  }

  private keyOf({ userId = 0, imUid = '' }: PersonEntity): Key {
    return userId || (this.userIds.get(imUid) ?? imUid);
  }

  /**
   * Links a person's IM uid to their user id. If there is a record under the IM uid, merges it into the
   * record under the user id.
   */
  private linkIds({ userId = 0, imUid = '' }: PersonEntity): void {
    const isKnown = this.userIds.has(imUid);
    if (!userId || !imUid || isKnown) return;
    runInAction(() => this.userIds.set(imUid, userId));
    const imEntity = this.entities.get(imUid);
    if (imEntity) this.entities.merge(userId, { ...imEntity, userId });
  }

  /** Runs when an entity has changed. If the resulting person is the same as before, nothing re-renders. */
  private readonly updatePerson = (key: Key, entity: PersonEntity): void => {
    const before = this.persons.get(key);
    const person = toPerson(entity, this.currentUser.userId);
    if (compareStructural(before, person)) return;
    this.persons.set(key, person);
    if (person.isBlocking || person.isDeleted || person.isUnavailable) this.hidden.add(key);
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
