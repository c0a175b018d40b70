import { observable, runInAction } from 'mobx';
import type { PersistedValue } from '@/app/stores/PersistedValue';
import { FROM_CACHE } from '@/app/sync/logicalClock';
import type { HiddenReason } from './permissions';

/** So many are remembered: lists that the phone kept before that have been replaced since. */
const MOST = 500;

interface WithheldStorage extends PersistedValue<[postId: number, reason: HiddenReason][]> {
  /** Removes what the phone itself has copied of a post. */
  forget(postId: number): unknown;
}

const noStorage: WithheldStorage = { initialValue: [], save() {}, forget() {} };

/**
 * The posts of which the server last said that the user can't see them, and why. Copies of them lie in kept lists and in
 * chats, and without a line the next run of the app has nobody else to ask.
 */
export class WithheldPosts {
  /** Grows whenever one more is withheld, or shown again. */
  readonly changes = observable.box(0);
  private readonly reasons = observable.map<number, HiddenReason>();
  /** When the server was asked for its last word. */
  private readonly requestedAt = new Map<number, number>();

  constructor(private readonly storage = noStorage) {
    this.reasons.replace(storage.initialValue);
  }

  reason(postId: number): HiddenReason | undefined {
    return this.reasons.get(postId);
  }

  merge(postId: number, verdict: 'ok' | HiddenReason, requestedAt: number): void {
    if (requestedAt <= (this.requestedAt.get(postId) ?? FROM_CACHE)) return;
    this.requestedAt.set(postId, requestedAt);
    if (verdict === (this.reason(postId) ?? 'ok')) return;
    runInAction(() => {
      // The latest stand last.
      this.reasons.delete(postId);
      if (verdict !== 'ok') this.reasons.set(postId, verdict);
      this.changes.set(this.changes.get() + 1);
    });
    this.storage.save([...this.reasons].slice(-MOST));
    if (verdict !== 'ok') this.storage.forget(postId);
  }
}
