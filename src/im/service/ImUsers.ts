import { autorun, observable, runInAction } from 'mobx';
import { Backoff } from '@/api/client/Backoff';
import { User } from '@/api/client/user';
import type { GetMetaByImUidsReply } from '@/api/schema/gen/user/v1/user_pb';
import { CachedProfiles, type CachedProfilesContext } from './CachedProfiles';

/** `loadSoon` waits this long, so that people from several calls are loaded with one request. */
const BATCH_DELAY_MS = 1000;
/**
 * The server returns at most 1000 people per request. With smaller batches, the first names arrive sooner.
 */
const MAX_UIDS_PER_REQUEST = 500;

interface ImUsersContext extends CachedProfilesContext {
  /** Resolves with false if the user logs out in the meantime. */
  untilOnline(): Promise<boolean>;
}

/** People who are requested from the server together. */
class Batch {
  readonly uids = new Set<string>();
  /** Resolves when the server has answered or the request has failed. */
  readonly finished: Promise<void>;
  finish = (): void => {};

  constructor() {
    this.finished = new Promise((resolve) => {
      this.finish = resolve;
    });
  }
}

/**
 * Loads people by their IM uid, which is also the id of the chat with them. Cached people are available
 * immediately. They are refreshed only when they are shown, because the server limits how many people a user
 * can load.
 */
export class ImUsers {
  private readonly profiles: CachedProfiles;
  /** People who were requested from the server since the last `refresh`. */
  private readonly requested = observable.set<string>();
  private nextBatch = new Batch();
  private timer?: ReturnType<typeof setTimeout>;
  private readonly backoff = new Backoff();

  constructor(private readonly context: ImUsersContext) {
    this.profiles = new CachedProfiles(context);
  }

  /**
   * Loads people from the cache or, if they aren't cached, from the server. If the request fails, the promise
   * still resolves, and the request is retried later.
   */
  async load(uids: readonly string[]): Promise<void> {
    const uncached = await this.restore(uids);
    const { finished } = this.addToBatch(uids, uncached);
    // Cached people can wait, so that they are refreshed with a single request.
    if (uncached.length === 0) return this.fetchBatchSoon();
    void this.fetchBatch();
    await finished;
  }

  /** Like `load`, but debounced. Use this if there are many callers, such as the rows of a list. */
  async loadSoon(uids: readonly string[]): Promise<void> {
    const uncached = await this.restore(uids);
    const { finished } = this.addToBatch(uids, uncached);
    this.fetchBatchSoon();
    if (uncached.length > 0) await finished;
  }

  /** Loads people only from the cache. Returns the uids of those who aren't cached. */
  restore(uids: readonly string[]): Promise<string[]> {
    return this.profiles.restore(uids);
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

  /** Call this after another request has loaded a person, so that the person is cached, too. */
  markLoaded(uid: string): void {
    this.profiles.add(uid);
  }

  /** Called when the user logs out. Resolves the promises of callers that are still waiting for people. */
  end(): void {
    this.profiles.end();
    clearTimeout(this.timer);
    this.nextBatch.finish();
  }

  /** Adds people to the next batch, except those who are cached and up to date. */
  private addToBatch(uids: readonly string[], uncached: readonly string[]): Batch {
    const outdated = uids.filter((uid) => this.profiles.has(uid) && !this.requested.has(uid));
    for (const uid of [...outdated, ...uncached]) this.nextBatch.uids.add(uid);
    return this.nextBatch;
  }

  private fetchBatchSoon(): void {
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.fetchBatch(), BATCH_DELAY_MS);
  }

  private async fetchBatch(): Promise<void> {
    clearTimeout(this.timer);
    const batch = this.nextBatch;
    this.nextBatch = new Batch();
    const uids = [...batch.uids];
    runInAction(() => {
      for (const uid of uids) this.requested.add(uid);
    });
    const requests: Promise<void>[] = [];
    for (let start = 0; start < uids.length; start += MAX_UIDS_PER_REQUEST) {
      requests.push(this.fetch(uids.slice(start, start + MAX_UIDS_PER_REQUEST)));
    }
    await Promise.all(requests).catch(this.context.reportError);
    batch.finish();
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
}
