import type { MutationQueue } from '@/app/sync/MutationQueue';
import { photoKey } from '@/app/sync/photoKey';

/** The value of a change that removes a photo. A change that adds a photo has the photo's path as its value. */
const REMOVED = '';

/** The changes that the user makes to their private album on the server. */
export class AlbumChanges {
  constructor(private readonly mutationQueue: MutationQueue) {}

  /** Adds an uploaded photo. Resolves to false if the server refuses the photo. */
  add(serverPath: string): Promise<boolean> {
    return this.mutationQueue.mutate('albumPhoto', photoKey(serverPath), { from: REMOVED, to: serverPath });
  }

  /** Resolves to false if the server refuses to remove the photo. */
  remove(serverPath: string): Promise<boolean> {
    return this.mutationQueue.mutate('albumPhoto', photoKey(serverPath), { from: serverPath, to: REMOVED });
  }

  /** Returns what the user has done with a photo since the logical time `since`. */
  latest(serverPath: string, since: number): 'added' | 'removed' | undefined {
    const value = this.mutationQueue.userValue('albumPhoto', photoKey(serverPath), { since });
    if (value === undefined) return undefined;
    return value === REMOVED ? 'removed' : 'added';
  }

  /** Calls back when a photo is added, and when the server has refused to remove one. */
  onAdded(callback: (serverPath: string) => void): void {
    this.mutationQueue.subscribe('albumPhoto', (_key, value) => {
      if (value !== REMOVED) callback(value);
    });
  }
}
