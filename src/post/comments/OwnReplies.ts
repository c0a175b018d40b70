import { makeAutoObservable } from 'mobx';
import type { EntityStore } from '@/app/sync/EntityStore';
import { nextTimestamp } from '@/app/sync/logicalClock';
import { relativeTimeText } from '@/app/timeLabels';
import { serverNow } from '@/device/serverClock';
import type { Comment } from './Comment';

interface OwnReply {
  id: number;
  threadId: number;
  /**
   * When the reply was sent, as a timestamp from `nextTimestamp`. Responses to earlier requests don't contain
   * the reply.
   */
  addedAt: number;
  /** Unix time in milliseconds. */
  writtenAt: number;
}

/**
 * The replies that the user has written since the page was opened. They are shown above the other replies of
 * their threads.
 */
export class OwnReplies {
  /** Newest first. */
  private replies: readonly OwnReply[] = [];

  constructor(private readonly comments: EntityStore<number, Comment>) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  add(id: number, threadId: number): void {
    const reply = { id, threadId, addedAt: nextTimestamp(), writtenAt: serverNow() };
    this.replies = [reply, ...this.replies];
  }

  /** Returns the user's replies in a thread, except for deleted ones. */
  in(threadId: number): OwnReply[] {
    return this.replies.filter(
      (reply) => reply.threadId === threadId && !this.comments.get(reply.id)!.isDeleted,
    );
  }

  /**
   * Updates the relative times of the user's own replies, such as "5 min ago". A refresh may not include
   * these replies, because the server sends only the first replies to each comment.
   */
  updateTimes(threadId: number): void {
    for (const { id, writtenAt } of this.in(threadId))
      this.comments.patch(id, { releaseTime: relativeTimeText(writtenAt) });
  }
}
