import { makeAutoObservable, reaction, runInAction } from 'mobx';
import type { Ending } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import type { LocalFile, LocalPath } from '@/device/files';
import type { Mentions } from '@/ui_kit/richtext/parseRichText';
import { RichInputState } from '@/ui_kit/richtext/RichInputState';

export const MAX_COMMENT_LENGTH = 256;
/** In ms: an app that is ended while somebody writes loses no more than that. */
const KEEP_DELAY = 1000;

interface KeptDraft {
  text: string;
  mentions: Mentions;
  image?: LocalPath;
}

/** A comment that isn't sent yet. The phone keeps it under its post, for the account that wrote it. */
export class CommentDraft {
  /** Comments show no stickers, so neither does the field. */
  readonly input = new RichInputState(MAX_COMMENT_LENGTH, ['mention', 'topic']);
  image?: LocalFile = undefined;
  private readonly key: `${number}_comment_draft_${number}`;

  constructor(
    private readonly services: Pick<Services, 'store' | 'device' | 'currentUser'>,
    postId: number,
  ) {
    this.key = services.currentUser.userKey(`_comment_draft_${postId}`);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): Ending {
    void this.restore();
    return reaction(
      () => [this.input.text, this.image],
      () => this.keep(),
      { delay: KEEP_DELAY },
    );
  }

  get isEmpty(): boolean {
    return this.input.text.trim() === '' && !this.image;
  }

  attachImage(image: LocalFile): void {
    this.removeImage();
    this.image = image;
  }

  removeImage(): void {
    if (this.image) void this.services.device.files.remove(this.image.path);
    this.image = undefined;
  }

  clear(): void {
    this.input.reset();
    this.removeImage();
    this.keep();
  }

  keep(): void {
    const { store } = this.services;
    const { text, mentions } = this.input;
    const kept: KeptDraft = { text, mentions, image: this.image?.path };
    void (this.isEmpty ? store.remove(this.key) : store.setString(this.key, JSON.stringify(kept)));
  }

  private async restore(): Promise<void> {
    const { store, device } = this.services;
    const kept = store.getString(this.key);
    if (!kept) return;
    const { text, mentions, image: path }: KeptDraft = JSON.parse(kept);
    this.input.reset(text, mentions);
    const file = path && (await device.files.find(path));
    runInAction(() => {
      if (file) this.image ??= { path, file };
    });
  }
}
