import { observable, runInAction } from 'mobx';
import { SnsBlacklist } from '@/api/client/sns';
import { SingleFlight } from '@/app/SingleFlight';
import type { Services } from '@/app/services';
import { onReconnect } from '@/app/session/onReconnect';
import { sessionScoped } from '@/app/session/sessionScoped';
import { nextTimestamp } from '@/app/sync/logicalClock';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import { type People, peopleOf } from './People';

const PAGE_SIZE = 100;

/**
 * The people whom the user blocks. Blocked people can still write in groups, so the app needs this list
 * before it shows any group message. Until the server answers, the app uses the list from the last run.
 */
export class BlockList {
  /** The IM uids from the stored list. Empty once the server has answered. */
  private readonly cached = observable.set<string>();
  private readonly people: People;
  private readonly loading = new SingleFlight(() => this.load());

  constructor(
    private readonly services: Services,
    private readonly signal: AbortSignal,
  ) {
    this.people = peopleOf(services);
    this.cached.replace(this.stored);
    mutationQueueOf(services).subscribe('block', (_, { isBlocking, imUid }) => {
      if (!imUid) return;
      runInAction(() => this.cached.delete(imUid));
      const others = this.stored.filter((other) => other !== imUid);
      this.save(isBlocking ? [...others, imUid] : others);
    });
    onReconnect(services, signal, () => void this.refresh().catch(services.reportError));
  }

  includes(imUid: string): boolean {
    return this.people.getByImUid(imUid).isBlocking || this.cached.has(imUid);
  }

  refresh(): Promise<void> {
    return this.loading.run();
  }

  /**
   * Waits for the server's answer if no list is stored on this phone yet. Also resolves if the request fails.
   */
  async untilLoaded(): Promise<void> {
    if (!this.services.store.has(this.key)) await this.refresh();
  }

  /** Stores the server's list. Keeps changes that the user makes during the request. */
  private async load(): Promise<void> {
    const requestedAt = nextTimestamp();
    const blocked = await this.fetchAllImUids();
    if (!blocked) return;
    const { stored, people } = this;
    const unblocked = stored.filter((imUid) => !blocked.includes(imUid));
    runInAction(() => {
      for (const imUid of unblocked) people.merge({ imUid, isBlocking: false }, requestedAt);
      this.cached.clear();
    });
    // The user may have blocked or unblocked somebody since the request. `people` knows the latest state of
    // everybody on the two lists.
    const candidates = [...new Set([...stored, ...blocked])];
    this.save(candidates.filter((imUid) => people.getByImUid(imUid).isBlocking));
  }

  /**
   * Resolves to undefined if a request fails. Also stops when the user logs out, so that the list isn't
   * stored for the next account.
   */
  private async fetchAllImUids(): Promise<string[] | undefined> {
    const imUids: string[] = [];
    let cursor = 0;
    do {
      const page = await fetchBlockedPeople(this.people, cursor, PAGE_SIZE);
      if (!page || this.signal.aborted) return undefined;
      imUids.push(...page.list.map(({ uid }) => uid));
      cursor = page.list.length > 0 ? page.last : 0;
    } while (cursor !== 0);
    return imUids;
  }

  private get stored(): string[] {
    return this.services.store.getStringList(this.key);
  }

  private save(imUids: readonly string[]): void {
    this.services.store.setStringList(this.key, imUids).catch(this.services.reportError);
  }

  private get key() {
    return this.services.currentUser.userKey('_blocked_im_uids');
  }
}

export const blockListOf = sessionScoped((services, signal) => new BlockList(services, signal));

/** Fetches a page of the people whom the user blocks, the most recently blocked first. */
export const fetchBlockedPeople = (people: People, cursor: number, size?: number) =>
  people.mergeReply(SnsBlacklist.getList(cursor, size), ({ list }) =>
    list.map((user) => ({ ...user, isBlocking: true })),
  );
