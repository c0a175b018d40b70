import type { Collection, Store } from '../storage/store';

/** What one person did with one channel. The numbers are message numbers. */
export interface View {
  /** Everything up to here counts as seen. */
  readTo: number;
  /** The history up to here was cleared. */
  clearedTo: number;
  /** The newest message when the conversation was taken off the list; a newer one brings it back. */
  removedAt: number;
  mute: boolean;
  stick: boolean;
}

const untouched: View = { readTo: 0, clearedTo: 0, removedAt: 0, mute: false, stick: false };

export class Views {
  private readonly views: Collection<View>;
  private readonly deletions: Collection<object>;

  constructor(store: Store) {
    this.views = store.collection('im_views');
    this.deletions = store.collection('im_deletions');
  }

  of(uid: string, channelId: string): View {
    return this.views.get(`${uid} ${channelId}`) ?? untouched;
  }

  change(uid: string, channelId: string, changes: Partial<View>): void {
    this.views.put(`${uid} ${channelId}`, { ...this.of(uid, channelId), ...changes });
  }

  /** Takes one message out of one person's history. */
  deleteMessage(uid: string, messageId: number): void {
    this.deletions.put(`${uid} ${messageId}`, {});
  }

  hasDeleted(uid: string, messageId: number): boolean {
    return this.deletions.has(`${uid} ${messageId}`);
  }
}
