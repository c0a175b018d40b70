import { observable, runInAction } from 'mobx';
import type { PersistedValue } from '@/app/stores/PersistedValue';
import { FROM_CACHE } from '@/app/sync/logicalClock';
import type { HiddenReason, Visibility } from './permissions';

/**
 * The maximum number of stored entries. Older entries aren't needed, because the cached lists with these
 * posts have been replaced in the meantime.
 */
const MAX_STORED = 500;

interface WithheldStorage extends PersistedValue<[postId: number, reason: HiddenReason][]> {
  /** Removes the other copies of a post on the phone, such as the one in the browsing history. */
  removeCopies(postId: number): unknown;
}

const noStorage: WithheldStorage = { initialValue: [], save() {}, removeCopies() {} };

/**
 * The posts that the server has hidden from the user, with the reasons. They are stored, so that copies of
 * these posts in cached lists and chats stay hidden when the app starts offline.
 */
export class WithheldPosts {
  /** Increases whenever a post is hidden or shown again, so that lists update their layout. */
  readonly version = observable.box(0);
  private readonly reasons = observable.map<number, HiddenReason>();
  /**
   * Maps each post id to the logical time of the latest answered request for the post. Answers to older
   * requests are ignored.
   */
  private readonly requestedAt = new Map<number, number>();

  constructor(private readonly storage = noStorage) {
    this.reasons.replace(storage.initialValue);
  }

  reason(postId: number): HiddenReason | undefined {
    return this.reasons.get(postId);
  }

  /**
   * Merges the server's answer to a request, unless a later request has already been answered. `requestedAt`
   * is the logical time at which the request was sent.
   */
  merge(postId: number, visibility: Visibility, requestedAt: number): void {
    if (requestedAt <= (this.requestedAt.get(postId) ?? FROM_CACHE)) return;
    this.requestedAt.set(postId, requestedAt);
    if (visibility === (this.reason(postId) ?? 'ok')) return;
    runInAction(() => {
      // Delete the old entry first, so that the post moves to the end of the map. Only the last `MAX_STORED`
      // entries are stored.
      this.reasons.delete(postId);
      if (visibility !== 'ok') this.reasons.set(postId, visibility);
      this.version.set(this.version.get() + 1);
    });
    this.storage.save([...this.reasons].slice(-MAX_STORED));
    if (visibility !== 'ok') this.storage.removeCopies(postId);
  }
}
