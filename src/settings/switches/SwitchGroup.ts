import { observable, onBecomeObserved, runInAction } from 'mobx';
import { cachedReply } from '@/api/client/cachedReply';
import type { Services } from '@/app/services';
import { nextTimestamp } from '@/app/sync/logicalClock';
import { type MutationQueue, mutationQueueOf } from '@/app/sync/MutationQueue';
import type { SwitchName, SwitchSource, SwitchValues } from './switches';

/**
 * The switches that one back-end service stores. Changes appear immediately and are rolled back if the server
 * refuses them.
 */
export class SwitchGroup {
  /** A value is undefined until it has been loaded from the cache or the server. */
  private readonly values = observable.map<SwitchName, boolean | undefined>();
  private readonly mutationQueue: MutationQueue;

  constructor(
    private readonly services: Services,
    private readonly source: SwitchSource,
    /** Called whenever a view starts to show one of the switches. */
    onShown: () => void,
  ) {
    for (const name of source.names) {
      this.values.set(name, undefined);
      onBecomeObserved(this.values, name, onShown);
    }
    this.mutationQueue = mutationQueueOf(services);
    this.mutationQueue.subscribe(source.mutation, (name, isOn) => this.update({ [name]: isOn }));
    void this.restoreCached();
  }

  has(name: SwitchName): boolean {
    return this.source.names.includes(name);
  }

  isOn(name: SwitchName): boolean | undefined {
    return this.values.get(name);
  }

  /** Whether the server still has to confirm a change. */
  isPending(name: SwitchName): boolean {
    return this.mutationQueue.pendingValue(this.source.mutation, name) !== undefined;
  }

  async change(name: SwitchName, isOn: boolean, debounceMs?: number): Promise<void> {
    await this.mutationQueue.mutate(this.source.mutation, name, {
      from: this.isOn(name),
      to: isOn,
      debounceMs,
    });
  }

  /** Returns false if the server didn't answer. */
  async refresh(): Promise<boolean> {
    const { signal } = this.services.currentUser.session;
    const requestedAt = nextTimestamp();
    const reply = await this.source.fetch();
    // After a logout, the reply must not be cached for the next account.
    if (!reply || signal.aborted) return false;
    const { names, mutation } = this.source;
    const latest = names.map((name) => [
      name,
      this.mutationQueue.userValue(mutation, name, { since: requestedAt }) ?? reply[name],
    ]);
    this.update(Object.fromEntries(latest));
    return true;
  }

  private async restoreCached(): Promise<void> {
    const cached = await cachedReply(this.source.fetch);
    if (!cached) return;
    const unknown = this.source.names.filter((name) => this.isOn(name) === undefined);
    runInAction(() => {
      for (const name of unknown) this.values.set(name, cached[name]);
    });
  }

  private update(changes: SwitchValues): void {
    runInAction(() => {
      this.values.merge(changes);
      if (changes.showVip !== undefined) this.updateOwnBadge(changes.showVip);
    });
    this.cache();
  }

  /** The user's own profile decides whether their membership badge is shown. */
  private updateOwnBadge(isShown: boolean): void {
    this.services.currentUser.profile.showVip = isShown;
  }

  private cache(): void {
    // Caches only complete groups, because a missing switch would be restored as off.
    if (this.source.names.some((name) => this.isOn(name) === undefined)) return;
    const values = Object.fromEntries(this.values) as Record<string, boolean>;
    void this.services.cache.cacheReplyJson(this.source.cacheKey(), values);
  }
}
