import { create } from '@bufbuild/protobuf';
import { observable, runInAction } from 'mobx';
import { untilReachable } from '@/api/client/untilReachable';
import { User } from '@/api/client/user';
import { type UserMetaExtended, UserMetaExtendedSchema } from '@/api/schema/gen/user/v1/user_pb';
import type { LocalCacheService } from '@/app/stores/LocalCacheService';
import type { ChannelManager } from '@/im/client/messages/ChannelManager';
import { ChannelType } from '@/im/client/store/records';

/** Rows of a list ask one by one: after this long without another, one request goes out for all of them. */
const GATHERING = 1000;
/** After a request that failed; each further one waits twice as long. */
const ASK_AGAIN_AFTER = 3000;

/**
 * Who the people are that the user writes with, by their IM uid, which is also the id of their channel. Memory
 * comes first, then the phone's cache, then the server. Groups are nobody: never ask for them.
 */
export class ImUsers {
  private readonly records = observable.map<string, UserMetaExtended>(undefined, { deep: false });
  private readonly gathered = new Set<string>();
  private waiting: (() => void)[] = [];
  private timer?: ReturnType<typeof setTimeout>;
  /** Changes with the account. */
  private round = 0;
  private pause = ASK_AGAIN_AFTER;

  constructor(
    private readonly cache: LocalCacheService,
    private readonly channels: ChannelManager,
    private readonly reportError: (error: unknown) => void,
    private readonly untilOnline: () => Promise<boolean>,
  ) {}

  /** What is known now; a view that reads it is drawn again when that changes. */
  of(uid: string): UserMetaExtended | undefined {
    return this.records.get(uid);
  }

  /** For one that is needed now. Empty when the server doesn't know him. */
  async get(uid: string): Promise<UserMetaExtended> {
    await this.load([uid]);
    return this.of(uid) ?? create(UserMetaExtendedSchema);
  }

  /** Done when all that can be known of these people is there: without a network, what is on the phone comes first. */
  async load(uids: readonly string[]): Promise<void> {
    const fetched = this.gather(await this.takeCachedUserRecords(uids));
    this.flushUserRecordBatch();
    await fetched;
  }

  /** The same for callers that come in swarms. */
  async loadSoon(uids: readonly string[]): Promise<void> {
    const fetched = this.gather(await this.takeCachedUserRecords(uids));
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.flushUserRecordBatch(), GATHERING);
    await fetched;
  }

  /** Somebody has learnt more of a person than is known here. */
  async keep(uid: string, user: UserMetaExtended): Promise<void> {
    await this.keepAll({ [uid]: user });
  }

  /** The account leaves. */
  clear(): void {
    this.round++;
    clearTimeout(this.timer);
    this.gathered.clear();
    for (const resolve of this.waiting.splice(0)) resolve();
    runInAction(() => this.records.clear());
  }

  /** Gives those that only the server can know. */
  private async takeCachedUserRecords(uids: readonly string[]): Promise<string[]> {
    const { round } = this;
    const unknown = [...new Set(uids)].filter((uid) => uid !== '' && !this.records.has(uid));
    const cached = await Promise.all(unknown.map((uid) => this.cache.readImUser(uid)));
    if (round !== this.round) return [];
    runInAction(() => {
      for (const [index, user] of cached.entries()) {
        if (user) this.records.set(unknown[index]!, user);
      }
    });
    return unknown.filter((_, index) => !cached[index]);
  }

  private gather(uids: readonly string[]): Promise<void> {
    for (const uid of uids) this.gathered.add(uid);
    return new Promise((resolve) => {
      this.waiting.push(resolve);
    });
  }

  private async flushUserRecordBatch(): Promise<void> {
    clearTimeout(this.timer);
    const waiting = this.waiting.splice(0);
    const uids = [...this.gathered].filter((uid) => !this.records.has(uid));
    this.gathered.clear();
    try {
      if (uids.length > 0) await this.fetch(uids);
    } catch (error) {
      this.reportError(error);
    }
    for (const resolve of waiting) resolve();
  }

  private async fetch(uids: string[]): Promise<void> {
    const { round } = this;
    if (!(await this.untilOnline())) return;
    const reply = await User.getMetaByImUids(uids);
    if (round !== this.round) return;
    if (!reply) {
      void this.fetchLater(uids);
      return;
    }
    this.pause = ASK_AGAIN_AFTER;
    await this.keepAll(reply.userMetaMap);
  }

  /** A list asks for its people once, and would stay without their names. */
  private async fetchLater(uids: string[]): Promise<void> {
    const { round, pause } = this;
    this.pause *= 2;
    await untilReachable(pause);
    if (round === this.round) await this.load(uids);
  }

  /** The channel gets the name too: the message search finds it there. */
  private async keepAll(users: Record<string, UserMetaExtended>): Promise<void> {
    const entries = Object.entries(users);
    runInAction(() => {
      for (const [uid, user] of entries) this.records.set(uid, user);
    });
    await Promise.all([
      this.cache.writeImUsers(new Map(entries)),
      this.channels.saveChannels(
        entries.map(([channelId, { nickname, avatar, remark }]) => ({
          channelId,
          channelType: ChannelType.person,
          channelName: nickname,
          channelRemark: remark,
          avatar,
        })),
      ),
    ]);
  }
}
