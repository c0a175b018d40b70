import { makeAutoObservable, reaction, runInAction } from 'mobx';
import { cachedReply } from '@/api/client/callApi';
import { FeedPost } from '@/api/client/feed';
import type { Disposer, PageController } from '@/app/navigation/Layer';
import type { PageProps } from '@/app/navigation/routeTable';
import type { Services } from '@/app/services';
import { removeFootprint } from '@/app/stores/footprints';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import { texts } from '@/app/texts/texts';
import { saveBrowsingHistory } from '@/feed/store/browsingHistory';
import type { Post } from '@/feed/store/Post';
import type { PostStore } from '@/feed/store/PostStore';
import type { Visibility } from '@/feed/store/permissions';
import { postStoreOf } from '@/feed/store/postStoreOf';
import { PostComments } from '../comments/PostComments';
import { CommentPanelController } from '../writing/CommentPanelController';

/** The page of one post. The post itself lives in the store: what a list knew of it shows at once. */
export class PostDetailController implements PageController {
  readonly comments: PostComments;
  readonly panel: CommentPanelController;
  failed = false;
  private readonly posts: PostStore;

  constructor(
    private readonly services: Services,
    private readonly opened: PageProps<'/community_post_image'>,
  ) {
    this.posts = postStoreOf(services);
    this.comments = new PostComments(services, opened.postId);
    this.panel = new CommentPanelController(services, this.comments);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  get post(): Post | undefined {
    return this.posts.post(this.opened.postId);
  }

  get visibility(): Visibility {
    return this.posts.visibility(this.opened.postId);
  }

  ready(): Disposer[] {
    void this.restore();
    void this.loadDetail();
    void this.comments.start(this.opened.commentId);
    return [
      ...this.panel.ready(),
      // Of a post that was opened during a block the server had nothing to show.
      reaction(() => this.posts.permission(this.opened.postId), this.showWhenAllowed),
      // The server puts times into words.
      reaction(() => texts.language, this.lookAgain),
      this.services.device.lifecycle.afterLongAway(this.lookAgain),
    ];
  }

  /** A notice led back here: what it tells of, be it a like, is newer than the page. */
  onReopen({ commentId }: PageProps<'/community_post_image'>): void {
    if (!commentId) {
      this.lookAgain();
    } else {
      void this.loadDetail();
      void this.comments.start(commentId);
    }
  }

  private lookAgain(): void {
    void this.loadDetail();
    void this.comments.list.refetchLoaded();
  }

  /** Whoever follows or unblocks the author may read now what was kept from him. */
  private async showWhenAllowed(permission: string): Promise<void> {
    if (permission !== 'ok') return;
    await mutationQueueOf(this.services).flush('follow', 'block');
    await Promise.all([this.loadDetail(), this.comments.list.refresh()]);
  }

  private async restore(): Promise<void> {
    const cached = await cachedReply(() => FeedPost.getDetail(this.opened.postId));
    if (cached) this.posts.addCachedDetail(cached);
  }

  async loadDetail(): Promise<void> {
    this.failed = false;
    const isAnswered = await this.posts.loadDetail(this.opened.postId);
    runInAction(() => {
      this.failed = !isAnswered;
    });
    const { post, services, comments, posts } = this;
    if (!isAnswered || !post || this.visibility !== 'ok') return;
    // They were lost with the same line, and nobody saw that before the post was there.
    if (comments.list.failed) void comments.list.refetchLoaded();
    if (posts.isCacheable(post.visible, post.authorId)) await saveBrowsingHistory(services, post);
    else await removeFootprint(services, 'post', post.postId);
  }

  togglePostLike(): void {
    const { post } = this;
    if (post) this.posts.like(post.postId, !post.like);
  }

  close(): void {
    this.comments.close();
  }
}
