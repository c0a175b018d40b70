import { observable, runInAction } from 'mobx';
import type { PersistedValue } from '@/app/stores/PersistedValue';
import { FROM_CACHE } from '@/app/sync/logicalClock';
import type { HiddenReason, Visibility } from './permissions';

/**
 * The maximum number of stored entries. Older ones aren't needed, because the cached lists that contained
 * those posts have been replaced since.
 */
const MAX_STORED = 500;

interface WithheldStorage extends PersistedValue<[postId: number, reason: HiddenReason][]> {
  /** Removes the other copies of a post on the phone, such as the one in the browsing history. */
  removeCopies(postId: number): unknown;
}

const noStorage: WithheldStorage = { initialValue: [], save() {}, removeCopies() {} };

/**
 * The posts that, according to the server, the user may not see, with the reasons. They are stored, because
 * cached lists and chats still contain copies of these posts, which must stay hidden when the app starts
 * without a network.
 */
export class WithheldPosts {
  /** Increases whenever a post is withheld or shown again. */
  readonly version = observable.box(0);
  private readonly reasons = observable.map<number, HiddenReason>();
  /**
   * Maps each post id to the logical time of the latest request that has determined whether the user may see
   * the post.
   */
  private readonly requestedAt = new Map<number, number>();

  constructor(private readonly storage = noStorage) {
    this.reasons.replace(storage.initialValue);
  }

  reason(postId: number): HiddenReason | undefined {
    return this.reasons.get(postId);
  }

  /**
   * Merges the server's answer to a request. `requestedAt` is the logical time from before the request. The
   * answer is ignored if a later request has already been answered.
   */
  merge(postId: number, visibility: Visibility, requestedAt: number): void {
    if (requestedAt <= (this.requestedAt.get(postId) ?? FROM_CACHE)) return;
    this.requestedAt.set(postId, requestedAt);
    if (visibility === (this.reason(postId) ?? 'ok')) return;
    runInAction(() => {
      // Deleting the old entry first moves the post to the end of the map. Only the last entries are stored.
      this.reasons.delete(postId);
      if (visibility !== 'ok') this.reasons.set(postId, visibility);
      this.version.set(this.version.get() + 1);
    });
    this.storage.save([...this.reasons].slice(-MAX_STORED));
    if (visibility !== 'ok') this.storage.removeCopies(postId);
  }
}
