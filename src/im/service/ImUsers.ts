import { create } from '@bufbuild/protobuf';
import { autorun, observable, runInAction } from 'mobx';
import { Backoff } from '@/api/client/Backoff';
import { User } from '@/api/client/user';
import {
  type GetMetaByImUidsReply,
  type UserMetaExtended,
  UserMetaExtendedSchema,
} from '@/api/schema/gen/user/v1/user_pb';
import type { LocalCacheService } from '@/app/stores/LocalCacheService';
import { FROM_CACHE } from '@/app/sync/logicalClock';
import type { ChannelManager } from '@/im/client/messages/ChannelManager';
import { ChannelType } from '@/im/client/store/records';
import type { People } from '@/people/People';
import type { Person } from '@/people/Person';

/** `loadSoon` waits this long, so that people from several calls are loaded with one request. */
const BATCH_DELAY_MS = 1000;
/**
 * The server returns at most 1000 people per request. With smaller batches, the first names arrive sooner.
 */
const BATCH_SIZE = 500;

interface ImUsersContext {
  people: People;
  cache: LocalCacheService;
  channels: Pick<ChannelManager, 'saveChannels'>;
  reportError(error: unknown): void;
  /** Resolves with false if the user logs out in the meantime. */
  untilOnline(): Promise<boolean>;
  /** Aborted when the user logs out. */
  signal: AbortSignal;
}

/**
 * Loads people by their IM uid, which is also the id of the chat with them. Cached people are available
 * immediately. They are refreshed only when they are shown, because the server limits how many people a user
 * can load.
 */
export class ImUsers {
  /** People who were loaded from the cache or the server. Their changes are written to the cache. */
  private readonly loaded = new Set<string>();
  /** People who were requested from the server since the last `refresh`. */
  private readonly requested = observable.set<string>();
  /** People to load with the next request. */
  private readonly batch = new Set<string>();
  /** Callbacks that resolve the promises of the callers waiting for the batch. */
  private resolveCallers: (() => void)[] = [];
  /** People whose changes haven't been written to the cache yet. */
  private readonly unsaved = new Map<string, Person>();
  private timer?: ReturnType<typeof setTimeout>;
  private readonly backoff = new Backoff();
  private readonly stopListening: () => void;

  constructor(private readonly context: ImUsersContext) {
    this.stopListening = context.people.subscribe((person) => {
      if (this.loaded.has(person.imUid)) this.saveSoon(person);
    });
  }

  /**
   * Loads people from the cache or, if they aren't cached, from the server. If the request fails, the promise
   * still resolves, and the request is retried later.
   */
  async load(uids: readonly string[]): Promise<void> {
    const uncached = await this.restore(uids);
    const fetched = this.addToBatch(uids, uncached);
    // Cached people can wait, so that they are refreshed with a single request.
    if (uncached.length > 0) void this.flushUserRecordBatch();
    else this.flushSoon();
    await fetched;
  }

  /** Like `load`, but debounced. Use this if there are many callers, such as the rows of a list. */
  async loadSoon(uids: readonly string[]): Promise<void> {
    const fetched = this.addToBatch(uids, await this.restore(uids));
    this.flushSoon();
    await fetched;
  }

  /** Loads people only from the cache. Returns the uids of those who aren't cached. */
  async restore(uids: readonly string[]): Promise<string[]> {
    const unknown = [...new Set(uids)].filter((uid) => uid !== '' && !this.loaded.has(uid));
    const { people, cache, signal } = this.context;
    const cached = await Promise.all(unknown.map((uid) => cache.readImUser(uid)));
    if (signal.aborted) return [];
    runInAction(() => {
      unknown.forEach((imUid, index) => {
        const user = cached[index];
        if (!user) return;
        people.merge({ ...user, imUid }, FROM_CACHE);
        this.loaded.add(imUid);
      });
    });
    return unknown.filter((_, index) => !cached[index]);
  }

  /** Loads the people on the screen, and loads them again after each `refresh`. Returns a disposer. */
  watch(shownUids: () => readonly string[]): () => void {
    return autorun(() => {
      const outdated = shownUids().filter((uid) => !this.requested.has(uid));
      if (outdated.length > 0) void this.loadSoon(outdated);
    });
  }

  /** Loads the people on the screen again, and the others when they are next shown. */
  refresh(): void {
    runInAction(() => this.requested.clear());
  }

  /**
   * Call this after another request has loaded a person, so that the cache is updated when the person
   * changes.
   */
  markLoaded(uid: string): void {
    if (this.loaded.has(uid)) return;
    this.loaded.add(uid);
    this.saveSoon(this.context.people.getByImUid(uid));
  }

  /** Called when the user logs out. Resolves the promises of callers that are still waiting for people. */
  end(): void {
    this.stopListening();
    clearTimeout(this.timer);
    for (const resolve of this.resolveCallers.splice(0)) resolve();
  }

  /**
   * Adds people to the batch, unless their data is up to date. Resolves when the people in `uncached` have
   * been requested, even if the request has failed.
   */
  private async addToBatch(uids: readonly string[], uncached: readonly string[]): Promise<void> {
    const outdated = uids.filter((uid) => this.loaded.has(uid) && !this.requested.has(uid));
    for (const uid of [...outdated, ...uncached]) this.batch.add(uid);
    if (uncached.length === 0) return;
    await new Promise<void>((resolve) => {
      this.resolveCallers.push(resolve);
    });
  }

  private flushSoon(): void {
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.flushUserRecordBatch(), BATCH_DELAY_MS);
  }

  /** Loads all people of the batch now. */
  private async flushUserRecordBatch(): Promise<void> {
    clearTimeout(this.timer);
    const resolveCallers = this.resolveCallers.splice(0);
    const uids = [...this.batch];
    this.batch.clear();
    runInAction(() => {
      for (const uid of uids) this.requested.add(uid);
    });
    try {
      const requests: Promise<void>[] = [];
      for (let start = 0; start < uids.length; start += BATCH_SIZE) {
        requests.push(this.fetch(uids.slice(start, start + BATCH_SIZE)));
      }
      await Promise.all(requests);
    } catch (error) {
      this.context.reportError(error);
    }
    for (const resolve of resolveCallers) resolve();
  }

  private async fetch(uids: string[]): Promise<void> {
    if (!(await this.context.untilOnline())) return;
    const peopleIn = ({ userMetaMap }: GetMetaByImUidsReply) =>
      Object.entries(userMetaMap).map(([imUid, user]) => ({ ...user, imUid }));
    const reply = await this.context.people.mergeReply(User.getMetaByImUids(uids), peopleIn);
    if (this.context.signal.aborted) return;
    if (!reply) {
      this.fetchLater(uids).catch(this.context.reportError);
      return;
    }
    this.backoff.reset();
    for (const uid of Object.keys(reply.userMetaMap)) this.markLoaded(uid);
  }

  /** Retries a failed request, because the callers don't repeat it. */
  private async fetchLater(uids: string[]): Promise<void> {
    await this.backoff.wait();
    if (!this.context.signal.aborted) await this.fetch(uids);
  }

  /** Saves a changed profile. Profiles that change at the same time are saved together. */
  private saveSoon(person: Person): void {
    this.unsaved.set(person.imUid, person);
    if (this.unsaved.size === 1) queueMicrotask(() => this.save().catch(this.context.reportError));
  }

  /** Writes changed profiles to the cache, and their names and pictures to the stored chats. */
  private async save(): Promise<void> {
    const people = [...this.unsaved.values()];
    this.unsaved.clear();
    if (this.context.signal.aborted) return;
    await Promise.all([
      this.context.cache.writeImUsers(new Map(people.map((person) => [person.imUid, recordOf(person)]))),
      this.context.channels.saveChannels(
        people.map(({ imUid, nickname, avatar, alias }) => ({
          channelId: imUid,
          channelType: ChannelType.person,
          channelName: nickname,
          channelRemark: alias,
          avatar,
        })),
      ),
    ]);
  }
}

function recordOf(person: Person): UserMetaExtended {
  const { alias, isMember, vipLevel } = person;
  const hidesMembership = isMember && vipLevel === 0;
  return create(UserMetaExtendedSchema, {
    ...person,
    remark: alias,
    // `Person` doesn't contain the level of members who hide it. Any level above 0 marks them as members.
    vipLevel: hidesMembership ? 1 : vipLevel,
    showVip: !hidesMembership,
  });
}
