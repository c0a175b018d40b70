import { create } from '@bufbuild/protobuf';
import { runInAction } from 'mobx';
import { Backoff } from '@/api/client/untilReachable';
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

/** Debounces rows of a list, which ask one by one: one request goes out for all of them. */
const BATCH_DELAY = 1000;
/**
 * The server tells of no more than a thousand people at once, and the first names of a long list are to come
 * soon.
 */
const BATCH_SIZE = 500;

/**
 * Has the people there whom the user writes with, by their IM uid, which is also the id of their channel:
 * from memory, then from the phone's cache, then from the server, which is asked once a run for the cached
 * ones too. Groups are nobody: never ask for them.
 */
export class ImUsers {
  /** Those whom the phone keeps for the next start. */
  private readonly loaded = new Set<string>();
  private readonly batch = new Set<string>();
  private readonly unsaved = new Map<string, Person>();
  private waiting: (() => void)[] = [];
  private timer?: ReturnType<typeof setTimeout>;
  private readonly backoff = new Backoff();
  private readonly stopListening: () => void;

  constructor(
    private readonly people: People,
    private readonly cache: LocalCacheService,
    private readonly channels: ChannelManager,
    private readonly reportError: (error: unknown) => void,
    private readonly untilOnline: () => Promise<boolean>,
    private readonly signal: AbortSignal,
  ) {
    this.stopListening = people.subscribe((person) => this.loaded.has(person.imUid) && this.saveSoon(person));
  }

  isLoaded(uid: string): boolean {
    return this.loaded.has(uid);
  }

  /** Done when each of them has a name, be it an old one, as far as the server knows him. */
  async load(uids: readonly string[]): Promise<void> {
    const fetched = this.addToBatch(await this.takeCachedUserRecords(uids));
    void this.flushUserRecordBatch();
    await fetched;
  }

  /** The same for callers that come in swarms: debounced, one request for all. */
  async loadSoon(uids: readonly string[]): Promise<void> {
    const fetched = this.addToBatch(await this.takeCachedUserRecords(uids));
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.flushUserRecordBatch(), BATCH_DELAY);
    await fetched;
  }

  /** What the server tells of them has changed for all. */
  async refresh(): Promise<void> {
    for (const uid of this.loaded) this.batch.add(uid);
    await this.flushUserRecordBatch();
  }

  /** Somebody else has learnt who this is. */
  markLoaded(uid: string): void {
    this.batch.delete(uid);
    if (this.loaded.has(uid)) return;
    this.loaded.add(uid);
    this.saveSoon(this.people.getByImUid(uid));
  }

  /** The account leaves. */
  end(): void {
    this.stopListening();
    clearTimeout(this.timer);
    for (const resolve of this.waiting.splice(0)) resolve();
  }

  /** Gives those that only the server can know. */
  private async takeCachedUserRecords(uids: readonly string[]): Promise<string[]> {
    const unknown = [...new Set(uids)].filter((uid) => uid !== '' && !this.loaded.has(uid));
    const cached = await Promise.all(unknown.map((uid) => this.cache.readImUser(uid)));
    if (this.signal.aborted) return [];
    runInAction(() => {
      for (const [index, user] of cached.entries()) {
        if (!user) continue;
        this.people.merge({ ...user, imUid: unknown[index] }, FROM_CACHE);
        this.loaded.add(unknown[index]!);
        this.batch.add(unknown[index]!);
      }
    });
    return unknown.filter((_, index) => !cached[index]);
  }

  private async addToBatch(uids: readonly string[]): Promise<void> {
    if (uids.length === 0) return;
    for (const uid of uids) this.batch.add(uid);
    await new Promise<void>((resolve) => {
      this.waiting.push(resolve);
    });
  }

  private async flushUserRecordBatch(): Promise<void> {
    clearTimeout(this.timer);
    const waiting = this.waiting.splice(0);
    const uids = [...this.batch];
    this.batch.clear();
    try {
      const batches = Array.from({ length: Math.ceil(uids.length / BATCH_SIZE) }, (_, index) =>
        uids.slice(index * BATCH_SIZE, (index + 1) * BATCH_SIZE),
      );
      await Promise.all(batches.map((batch) => this.fetch(batch)));
    } catch (error) {
      this.reportError(error);
    }
    for (const resolve of waiting) resolve();
  }

  private async fetch(uids: string[]): Promise<void> {
    if (!(await this.untilOnline())) return;
    const peopleIn = ({ userMetaMap }: GetMetaByImUidsReply) =>
      Object.entries(userMetaMap).map(([imUid, user]) => ({ ...user, imUid }));
    const reply = await this.people.mergeReply(User.getMetaByImUids(uids), peopleIn);
    if (this.signal.aborted) return;
    if (!reply) {
      void this.fetchLater(uids);
      return;
    }
    this.backoff.reset();
    for (const uid of Object.keys(reply.userMetaMap)) this.markLoaded(uid);
  }

  /** A list asks for its people once, and would stay without their names. */
  private async fetchLater(uids: string[]): Promise<void> {
    await this.backoff.wait();
    if (!this.signal.aborted) await this.fetch(uids);
  }

  /** What changes in one go is written in one go. */
  private saveSoon(person: Person): void {
    this.unsaved.set(person.imUid, person);
    if (this.unsaved.size === 1) queueMicrotask(() => this.save().catch(this.reportError));
  }

  /** The channel gets the name too: the message search finds it there. */
  private async save(): Promise<void> {
    const people = [...this.unsaved.values()];
    this.unsaved.clear();
    if (this.signal.aborted) return;
    await Promise.all([
      this.cache.writeImUsers(new Map(people.map((person) => [person.imUid, recordOf(person)]))),
      this.channels.saveChannels(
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

const recordOf = (person: Person): UserMetaExtended =>
  create(UserMetaExtendedSchema, { ...person, remark: person.alias, showVip: true });
