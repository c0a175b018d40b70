import { makeAutoObservable, reaction, runInAction } from 'mobx';
import type { Ending } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import type { LocalFile, LocalPath } from '@/device/files';
import { uploadImage } from '@/media/upload/uploadImage';
import type { Mentions } from '@/ui_kit/richtext/parseRichText';
import { RichInputState } from '@/ui_kit/richtext/RichInputState';
import type { Comment } from '../comments/Comment';

export const MAX_COMMENT_LENGTH = 256;
/** In ms: an app that is ended while somebody writes loses no more than that. */
const KEEP_DELAY = 1000;

/** A comment as far as somebody answers it. */
export type Answered = Pick<Comment, 'id' | 'author'>;

interface KeptDraft {
  answered?: Answered;
  text: string;
  mentions: Mentions;
  image?: LocalPath;
  uploaded?: string;
}

type Needed = Pick<Services, 'store' | 'device' | 'currentUser'>;

const keyOf = ({ currentUser }: Pick<Services, 'currentUser'>, postId: number) =>
  currentUser.userKey(`_comment_draft_${postId}`);

/** The server has what was written, perhaps since an earlier run of the app. */
export async function forgetDraft(services: Needed, postId: number, content: string): Promise<void> {
  const key = keyOf(services, postId);
  const kept = services.store.getString(key);
  if (kept && JSON.parse(kept).text === content) await services.store.remove(key);
}

/** A comment that isn't sent yet. The phone keeps it under its post, for the account that wrote it. */
export class CommentDraft {
  /** Comments show no stickers, so neither does the field. */
  readonly input = new RichInputState(MAX_COMMENT_LENGTH, ['mention', 'topic']);
  image?: LocalFile = undefined;
  /** Nothing for a comment on the post itself. */
  answered?: Answered = undefined;
  /** The object path of the picture, once it has one. */
  private uploaded?: string = undefined;
  private readonly key: ReturnType<typeof keyOf>;

  constructor(
    private readonly services: Needed,
    postId: number,
  ) {
    this.key = keyOf(services, postId);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): Ending {
    void this.restore();
    return reaction(
      () => [this.input.text, this.image, this.uploaded],
      () => this.keep(),
      { delay: KEEP_DELAY },
    );
  }

  get isEmpty(): boolean {
    return this.input.text.trim() === '' && !this.image;
  }

  answer(comment: Answered | undefined): void {
    this.answered = comment && { id: comment.id, author: comment.author };
  }

  attachImage(image: LocalFile): void {
    this.removeImage();
    this.image = image;
  }

  removeImage(): void {
    if (this.image) void this.services.device.files.remove(this.image.path);
    this.image = undefined;
    this.uploaded = undefined;
  }

  /** Only once: by its path a comment that is sent again is known to be the same. */
  async uploadImage(): Promise<string | undefined> {
    const { image } = this;
    if (!image || this.uploaded) return this.uploaded;
    const uploaded = await uploadImage(image.file, 'comment');
    runInAction(() => {
      if (this.image === image) this.uploaded = uploaded;
    });
    return uploaded;
  }

  /** What was sent goes; what was typed since then stays. */
  take(content: string, image?: LocalFile): void {
    const { text, mentions } = this.input;
    this.input.reset(text.startsWith(content) ? text.slice(content.length) : text, mentions);
    if (this.image === image) this.removeImage();
    this.keep();
  }

  keep(): void {
    const { store } = this.services;
    const { answered, image, uploaded } = this;
    const { text, mentions } = this.input;
    const kept: KeptDraft = { answered, text, mentions, image: image?.path, uploaded };
    void (this.isEmpty ? store.remove(this.key) : store.setString(this.key, JSON.stringify(kept)));
  }

  private async restore(): Promise<void> {
    const { store, device } = this.services;
    const kept = store.getString(this.key);
    if (!kept) return;
    const { answered, text, mentions, image: path, uploaded }: KeptDraft = JSON.parse(kept);
    this.answered = answered;
    this.input.reset(text, mentions);
    const file = path && (await device.files.find(path));
    runInAction(() => {
      if (!file || this.image) return;
      this.image = { path, file };
      this.uploaded = uploaded;
    });
  }
}
