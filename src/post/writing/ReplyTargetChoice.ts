import { makeAutoObservable, reaction } from 'mobx';
import type { Disposer } from '@/app/navigation/Layer';
import type { Comment } from '../comments/Comment';
import type { CommentDraft } from './CommentDraft';

type DraftState = Pick<CommentDraft, 'replyTo' | 'image'> & { text: string };

/**
 * Decides which comment the draft replies to. Usually, this is the comment that the user tapped last. If the
 * user writes nothing after a tap, the tap was probably a mistake and can be undone.
 */
export class ReplyTargetChoice {
  /**
   * Whether the draft still replies to the same comment after the user has deleted the text. False for a
   * restored draft.
   */
  private staysWhenEmpty = false;
  /**
   * The draft before the latest tap on a comment, used to undo the tap. Undefined after the user has sent the
   * comment.
   */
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

  /** Call this when the user taps a comment. Pass undefined if the user taps the post itself. */
  choose(comment: Comment | undefined): void {
    const { draft } = this;
    this.staysWhenEmpty = comment !== undefined;
    this.draftBeforeTap = { replyTo: draft.replyTo, image: draft.image, text: draft.input.text };
    if (comment || draft.isEmpty) draft.setReplyTo(comment);
  }

  /** Undoes the latest tap if the user hasn't written anything since. Such a tap was probably a mistake. */
  undoIfUnused(): void {
    const { draft, draftBeforeTap } = this;
    if (!draftBeforeTap) return;
    const isUnchanged = draft.input.text === draftBeforeTap.text && draft.image === draftBeforeTap.image;
    if (isUnchanged) draft.setReplyTo(draftBeforeTap.replyTo);
  }

  /**
   * Call this when the user sends the comment, which confirms the choice. If the user types more text while the
   * comment is being sent, the new text replies to the same comment.
   */
  confirm(): void {
    this.draftBeforeTap = undefined;
    this.staysWhenEmpty = true;
  }
}
