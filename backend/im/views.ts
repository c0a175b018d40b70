import type { Collection, Store } from '../storage/store';

/** A user's settings for a conversation. */
export interface View {
  /** The sequence number of the last message that the user has read. */
  readTo: number;
  /** The sequence number of the last message that the user has cleared from the history. */
  clearedTo: number;
  /**
   * The sequence number that the newest message had when the user removed the conversation from the list. The
   * next message brings the conversation back.
   */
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

  /** Deletes a message from this user's history only. */
  deleteMessage(uid: string, messageId: number): void {
    this.deletions.put(`${uid} ${messageId}`, {});
  }

  hasDeleted(uid: string, messageId: number): boolean {
    return this.deletions.has(`${uid} ${messageId}`);
  }
}
