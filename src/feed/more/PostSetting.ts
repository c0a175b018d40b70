/*
 * Edits one field of a stored post. `choose` writes the value to the post store first and then
 * hands it to a debounced commit, which passes it to `send` and reports back through `onSettled`.
 * The store holds the only copy on display, so the settled value replaces whatever is shown.
 */
import { DebouncedCommit } from '@/app/commits/DebouncedCommit';
import type { PageController } from '@/app/navigation/Layer';
import type { Post } from '../store/Post';
import type { PostStore } from '../store/PostStore';

export type SettingName = 'visible' | 'replyPerm' | 'freeDownload';

/** One setting of the user's own post: a new value shows at once, and the server gets the last one chosen. */
export class PostSetting<Name extends SettingName> implements PageController {
  private readonly commit: DebouncedCommit<Post[Name]>;

  constructor(
    private readonly posts: PostStore,
    private readonly postId: number,
    private readonly name: Name,
    send: (postId: number, value: Post[Name]) => Promise<boolean>,
  ) {
    // Parameter properties are assigned before this body runs, so `this.value` can already read
    // the post, which must be in the store by now.
    this.commit = new DebouncedCommit(this.value, {
      onCommit: (value) => send(postId, value),
      onSettled: (value) => this.show(value),
    });
  }

  get value(): Post[Name] {
    return this.posts.post(this.postId)![this.name];
  }

  choose(value: Post[Name]): void {
    if (value === this.value) return;
    this.show(value);
    this.commit.set(value);
  }

  close(): void {
    void this.commit.flush();
  }

  private show(value: Post[Name]) {
    this.posts.change(this.postId, { [this.name]: value });
  }
}
