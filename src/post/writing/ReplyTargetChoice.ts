import { makeAutoObservable, reaction } from 'mobx';
import type { Disposer } from '@/app/navigation/Layer';
import type { Comment } from '../comments/Comment';
import type { CommentDraft } from './CommentDraft';

type DraftState = Pick<CommentDraft, 'replyTo' | 'image'> & { text: string };

/**
 * Decides which comment the user's draft replies to. The draft may be older than the user's latest tap, and
 * users often tap a comment by mistake.
 */
export class ReplyTargetChoice {
  /** Whether `draft.replyTo` stays when the user deletes the text. False if it comes from an older draft. */
  private staysWhenEmpty = false;
  /** The draft before the latest tap. Undefined once the user has confirmed the choice by sending. */
  private draftBeforeTap?: DraftState = undefined;

  constructor(private readonly draft: CommentDraft) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): Disposer {
    return reaction(
      () => this.draft.isEmpty && !this.staysWhenEmpty,
      (hasEnded) => {
        if (hasEnded) this.draft.setReplyTo(undefined);
      },
    );
  }

  /** Call this when the user taps a comment, or the post itself (undefined). */
  choose(comment: Comment | undefined): void {
    const { draft } = this;
    this.staysWhenEmpty = comment !== undefined;
    this.draftBeforeTap = { replyTo: draft.replyTo, image: draft.image, text: draft.input.text };
    if (comment || draft.isEmpty) draft.setReplyTo(comment);
  }

  /** Undoes the latest tap if the user hasn't written anything since: it was probably a mistake. */
  undoIfUnused(): void {
    const { draft, draftBeforeTap } = this;
    if (!draftBeforeTap) return;
    const isUnchanged = draft.input.text === draftBeforeTap.text && draft.image === draftBeforeTap.image;
    if (isUnchanged) draft.setReplyTo(draftBeforeTap.replyTo);
  }

  /** Call this when the user sends the comment. That confirms the choice, even if sending fails. */
  confirm(): void {
    this.draftBeforeTap = undefined;
  }

  /**
   * Call this when a comment is being sent. If the user continues to type, the new text replies to the same
   * comment.
   */
  keepForNextComment(): void {
    this.staysWhenEmpty = true;
  }
}
