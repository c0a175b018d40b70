import { makeAutoObservable, reaction } from 'mobx';
import type { Disposer } from '@/app/navigation/Layer';
import type { Comment } from '../comments/Comment';
import type { CommentDraft } from './CommentDraft';

type DraftState = Pick<CommentDraft, 'replyTo' | 'image'> & { text: string };

/**
 * Decides to which comment the draft replies. Usually, this is the comment that the user tapped last, with two
 * exceptions:
 *
 * - If the user closes the panel without writing anything, the tap was probably a mistake. The draft then
 *   replies to the same comment as before.
 * - If the user deletes the text of an earlier reply, the next text is a comment on the post.
 */
export class ReplyTargetChoice {
  /** The draft when the panel was opened. Undefined after the user has sent the draft. */
  private draftAtOpening?: DraftState = undefined;
  /**
   * Whether the user has tapped a comment or sent the draft since the panel was opened. The next text then
   * replies to the same comment, even if the user deletes the current text.
   */
  private staysWhenEmpty = false;

  constructor(private readonly draft: CommentDraft) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): Disposer {
    return reaction(
      () => this.draft.isEmpty && !this.staysWhenEmpty,
      (isDiscarded) => {
        if (isDiscarded) this.draft.setReplyTo(undefined);
      },
    );
  }

  /** `tappedComment` is undefined if the user opens the panel to comment on the post. */
  onPanelOpened(tappedComment: Comment | undefined): void {
    const { draft } = this;
    this.draftAtOpening = { replyTo: draft.replyTo, image: draft.image, text: draft.input.text };
    this.staysWhenEmpty = tappedComment !== undefined;
    if (tappedComment || draft.isEmpty) draft.setReplyTo(tappedComment);
  }

  onSend(): void {
    this.draftAtOpening = undefined;
    this.staysWhenEmpty = true;
  }

  onPanelClosed(): void {
    const { draft, draftAtOpening } = this;
    if (!draftAtOpening) return;
    const isUnchanged = draft.input.text === draftAtOpening.text && draft.image === draftAtOpening.image;
    if (isUnchanged) draft.setReplyTo(draftAtOpening.replyTo);
  }
}
