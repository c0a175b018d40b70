import { makeAutoObservable } from 'mobx';
import type { EntityStore } from '@/app/sync/EntityStore';
import { nextTimestamp } from '@/app/sync/logicalClock';
import { relativeTimeText } from '@/app/timeLabels';
import { serverNow } from '@/device/serverClock';
import type { Comment } from './Comment';

interface OwnReply {
  id: number;
  threadId: number;
  /** The logical time when the reply was sent. Responses to earlier requests don't contain the reply. */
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
   * Updates relative times such as "5 min ago". A refresh may not include these replies, because the server
   * sends only the first ones with each comment.
   */
  updateTimes(threadId: number): void {
    for (const { id, writtenAt } of this.in(threadId))
      this.comments.patch(id, { releaseTime: relativeTimeText(writtenAt) });
  }
}
