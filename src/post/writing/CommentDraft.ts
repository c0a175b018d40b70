import { makeAutoObservable, reaction, runInAction } from 'mobx';
import type { Disposer } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import type { KeyOf } from '@/app/stores/storedKeys';
import { submissionsOf } from '@/app/sync/Submissions';
import type { LocalFile, LocalPath } from '@/device/files';
import { uploadImage } from '@/media/upload/uploadImage';
import { RichInputState } from '@/ui_kit/richtext/RichInputState';
import { isBlank } from '@/ui_kit/text/isBlank';
import { commentStoreOf } from '../comments/Comment';
import {
  type Answered,
  commentSubmission,
  type StoredCommentDraft,
  type WrittenComment,
} from './commentSubmission';

export const MAX_COMMENT_LENGTH = 256;

/** A comment that isn't sent yet. The field shows what the phone keeps of it, also when that comes and goes. */
export class CommentDraft {
  /** Comments show no stickers, so neither does the field. */
  readonly input = new RichInputState(MAX_COMMENT_LENGTH, ['mention', 'topic']);
  image?: LocalPath = undefined;
  /** Nothing for a comment on the post itself. */
  answered?: Answered = undefined;
  /** The object path of the picture, once it has one. */
  private uploaded?: string = undefined;
  /** What the phone keeps, as the field has last read or written it. */
  private lastSaved = '';

  constructor(
    private readonly services: Services,
    private readonly key: KeyOf<'string'>,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): Disposer[] {
    const { store } = this.services;
    return [
      reaction(() => store.getString(this.key), this.show, { fireImmediately: true }),
      reaction(() => this.snapshot, this.save),
      // What was begun for a comment that is gone by now is for the post.
      reaction(
        () => this.answered && commentStoreOf(this.services).get(this.answered.id)?.isGone,
        (isGone) => isGone && this.answer(undefined),
        { fireImmediately: true },
      ),
    ];
  }

  get isEmpty(): boolean {
    return isBlank(this.input.text) && !this.image;
  }

  answer(comment: Answered | undefined): void {
    this.answered = comment && { id: comment.id, author: comment.author };
  }

  attachImage(image: LocalFile): void {
    this.removeImage();
    this.image = image.path;
  }

  removeImage(): void {
    if (this.image) void this.services.device.files.remove(this.image);
    this.image = undefined;
    this.uploaded = undefined;
  }

  /** Only once: by its path a comment that is sent again is known to be the same. */
  async uploadImage(): Promise<string | undefined> {
    const { image } = this;
    const file = image && !this.uploaded && (await this.services.device.files.find(image));
    if (!file) return this.uploaded;
    const uploaded = await uploadImage(file, 'comment');
    runInAction(() => {
      if (this.image === image) this.uploaded = uploaded;
    });
    return uploaded;
  }

  /** It leaves the field at once, and is back there if that fails. */
  async send(comment: WrittenComment): Promise<number | undefined> {
    const { key, snapshot: text, image, services } = this;
    const sending = submissionsOf(services).submit(commentSubmission, { ...comment, draft: { key, text } });
    void services.store.remove(key);
    const commentId = await sending;
    if (commentId && image) void services.device.files.remove(image);
    return commentId;
  }

  private get snapshot(): string {
    if (this.isEmpty) return '';
    const { answered, image, uploaded } = this;
    const { text, mentions } = this.input;
    const snapshot: StoredCommentDraft = { answered, text, mentions, image, uploaded };
    return JSON.stringify(snapshot);
  }

  private save(snapshot: string): void {
    this.lastSaved = snapshot;
    const { store } = this.services;
    void (snapshot ? store.setString(this.key, snapshot) : store.remove(this.key));
  }

  private async show(snapshot: string): Promise<void> {
    if (snapshot === this.lastSaved) return;
    const { store } = this.services;
    this.lastSaved = snapshot;
    const { text, mentions, ...others } = store.readJson<Partial<StoredCommentDraft>>(this.key, {});
    this.input.reset(text, mentions);
    Object.assign(this, { image: undefined, uploaded: undefined, ...others });
    // The picture may have left the phone meanwhile.
    if (this.image && !(await this.services.device.files.find(this.image))) this.removeImage();
  }
}
