import { makeAutoObservable } from 'mobx';
import type { Page } from '@/ui_kit/lists/PageFetcher';
import type { CommentThread } from './CommentThread';

/**
 * The threads that are shown above all others: the user's new comments, and the one opened from a notification.
 */
export class TopThreads {
  private threads: readonly CommentThread[] = [];

  constructor() {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  /** Puts a thread above all others. */
  add(thread: CommentThread): void {
    this.remove(thread);
    this.threads = [thread, ...this.threads];
  }

  remove({ id }: Pick<CommentThread, 'id'>): void {
    this.threads = this.threads.filter((thread) => thread.id !== id);
  }

  /**
   * Removes the threads that the server's first page should contain but doesn't, because somebody has deleted
   * the comment.
   */
  removeDeleted({ items, nextCursor }: Page<CommentThread, number>, requestedAt: number): void {
    // The newest comments come first and have the highest ids.
    const oldestId = nextCursor === undefined ? 0 : items.at(-1)!.id;
    const isOnPage = ({ id }: CommentThread) => items.some((item) => item.id === id);
    this.threads = this.threads.filter(
      (thread) => thread.requestedAt > requestedAt || thread.id < oldestId || isOnPage(thread),
    );
  }

  /** Moves the threads to the top of the list. Adds those that the list doesn't contain. */
  moveToTopOf(list: readonly CommentThread[]): CommentThread[] {
    // After a refresh, the list may contain a newer version of a thread.
    const top = this.threads.map((thread) => list.find(({ id }) => id === thread.id) ?? thread);
    return [...new Set([...top, ...list])];
  }
}
