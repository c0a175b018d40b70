import { makeAutoObservable, reaction, runInAction } from 'mobx';
import type { Disposer } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import type { KeyOf } from '@/app/stores/storedKeys';
import { submissionsOf } from '@/app/sync/Submissions';
import { t } from '@/app/texts/texts';
import type { LocalFile, LocalPath } from '@/device/files';
import { uploadImage } from '@/media/upload/uploadImage';
import { showToast } from '@/ui_kit/feedback/overlay';
import { RichInputState } from '@/ui_kit/richtext/RichInputState';
import { isBlank } from '@/ui_kit/text/isBlank';
import { commentStoreOf } from '../comments/Comment';
import { CommentDraftStorage, type ReplyTarget, type StoredCommentDraft } from './CommentDraftStorage';
import type { CommentInput } from './CommentInput';
import { commentSubmission } from './commentSubmission';

export const MAX_COMMENT_LENGTH = 256;

/** A comment that the server has just published. */
export interface PublishedComment extends Pick<CommentInput, 'content' | 'image' | 'mentions'> {
  commentId: number;
  /** The comment to which this one replies. */
  replyTo?: ReplyTarget;
}

/**
 * The draft of a comment. It is stored on the phone while the user writes, removed when the comment is sent,
 * and restored if sending fails.
 */
export class CommentDraft {
  /** Comments can't contain stickers. */
  readonly input = new RichInputState(MAX_COMMENT_LENGTH, ['mention', 'topic']);
  /** The image's path on this phone. */
  image?: LocalPath = undefined;
  /** The comment to which the draft replies. Undefined for a comment on the post itself. */
  replyTo?: ReplyTarget = undefined;
  /** The image that was uploaded last, and its path on the server. */
  private upload?: { image: LocalPath; path: string } = undefined;
  private readonly storage: CommentDraftStorage;

  constructor(
    private readonly services: Services,
    private readonly key: KeyOf<'string'>,
  ) {
    this.storage = new CommentDraftStorage(services.store, key);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): Disposer[] {
    return [
      this.storage.subscribe(this.restore),
      reaction(
        () => this.json,
        (json) => this.storage.save(json),
      ),
      reaction(() => this.isReplyToDeleted, this.resetDeletedReplyTo, { fireImmediately: true }),
    ];
  }

  private get isReplyToDeleted(): boolean {
    const { replyTo, services } = this;
    return replyTo !== undefined && commentStoreOf(services).get(replyTo.id)?.isDeleted === true;
  }

  /** If the comment to which the draft replies was deleted, the draft becomes a comment on the post. */
  private resetDeletedReplyTo(isReplyToDeleted: boolean): void {
    if (isReplyToDeleted) this.setReplyTo(undefined);
  }

  get isEmpty(): boolean {
    return isBlank(this.input.text) && !this.image;
  }

  setReplyTo(comment: ReplyTarget | undefined): void {
    this.replyTo = comment && { id: comment.id, author: comment.author };
  }

  attachImage(image: LocalFile): void {
    this.removeImage();
    this.image = image.path;
  }

  removeImage(): void {
    if (this.image) void this.services.device.files.remove(this.image);
    this.image = undefined;
  }

  /** The path of `image` on the server, once it is uploaded. */
  private get uploadedPath(): string | undefined {
    return this.upload?.image === this.image ? this.upload?.path : undefined;
  }

  /**
   * Returns the path of the image on the server. Uploads the image only once, because `findPublishedComment`
   * uses the path to check whether an earlier attempt was published.
   */
  private async uploadImageOnce(): Promise<string | undefined> {
    const { image, uploadedPath } = this;
    if (!image || uploadedPath) return uploadedPath;
    const file = await this.services.device.files.find(image);
    if (!file) return undefined;
    const path = await uploadImage(file, 'comment');
    runInAction(() => {
      this.upload = { image, path };
    });
    return path;
  }

  /**
   * Uploads the image and publishes the comment. Clears the input as soon as the image is uploaded, so that the
   * user can write the next comment. If publishing fails, restores the draft and resolves to undefined.
   */
  async send(postId: number): Promise<PublishedComment | undefined> {
    // A restored draft can be too long, because it also contains what the user has typed in the meantime.
    if (this.input.text.length > MAX_COMMENT_LENGTH) {
      showToast(t('textTooLong', { x: MAX_COMMENT_LENGTH }));
      return undefined;
    }
    const uploadedImage = await this.uploadImageOnce();
    const { services, key, json, input, image, replyTo } = this;
    const comment = { content: input.text, image: uploadedImage, mentions: input.remainingMentions };
    const publishing = submissionsOf(services).submit(commentSubmission, {
      ...comment,
      postId,
      replyId: replyTo?.id,
      draft: { key, text: json },
    });
    this.clear();
    const commentId = await publishing;
    if (!commentId) return undefined;
    if (image) void services.device.files.remove(image);
    return { ...comment, commentId, replyTo };
  }

  /** Clears the draft except for `replyTo`, so that the user's next comment replies to the same comment. */
  private clear(): void {
    this.input.reset();
    this.image = undefined;
    this.storage.save('');
  }

  /** The draft as JSON, or an empty string if there is nothing to store. */
  private get json(): string {
    if (this.isEmpty) return '';
    const { replyTo: answered, image, uploadedPath: uploaded } = this;
    const { text, mentions } = this.input;
    const stored: StoredCommentDraft = { answered, text, mentions, image, uploaded };
    return JSON.stringify(stored);
  }

  private async restore(stored: Partial<StoredCommentDraft>): Promise<void> {
    this.input.reset(stored.text, stored.mentions);
    // If the stored draft was removed or is damaged, keep `replyTo`, so that the user's next comment replies
    // to the same comment as before.
    if (stored.text !== undefined) this.replyTo = stored.answered;
    const { image, uploaded } = stored;
    this.image = image;
    if (!image) return;
    if (uploaded) this.upload = { image, path: uploaded };
    const isImageMissing = !(await this.services.device.files.find(image));
    // The user may have attached another image in the meantime.
    if (isImageMissing && this.image === image) this.removeImage();
  }
}
