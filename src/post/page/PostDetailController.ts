import { makeAutoObservable, reaction, runInAction } from 'mobx';
import { cachedReply } from '@/api/client/cachedReply';
import { FeedPost } from '@/api/client/feed';
import type { Disposer, PageController } from '@/app/navigation/Layer';
import type { PageProps } from '@/app/navigation/routeTable';
import type { Services } from '@/app/services';
import { addFootprint, removeFootprint } from '@/app/stores/footprints';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import { texts } from '@/app/texts/texts';
import type { Post } from '@/feed/store/Post';
import type { PostStore } from '@/feed/store/PostStore';
import type { Visibility } from '@/feed/store/permissions';
import { postStoreOf } from '@/feed/store/postStoreOf';
import { PostComments } from '../comments/PostComments';
import { CommentPanelController } from '../writing/CommentPanelController';
import { footprintOf } from './footprintOf';

/**
 * Controls the page of a post. The post itself is in `PostStore`. If a list has already loaded the post, the
 * page can show it immediately.
 */
export class PostDetailController implements PageController {
  readonly comments: PostComments;
  readonly panel: CommentPanelController;
  /** Whether the last request for the post has failed. */
  hasFailed = false;
  private readonly posts: PostStore;

  constructor(
    private readonly services: Services,
    private readonly props: PageProps<'/community_post_image'>,
  ) {
    this.posts = postStoreOf(services);
    this.comments = new PostComments(services, props.postId);
    this.panel = new CommentPanelController(services, this.comments);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  get post(): Post | undefined {
    return this.posts.post(this.props.postId);
  }

  get visibility(): Visibility {
    return this.posts.visibility(this.props.postId);
  }

  ready(): Disposer[] {
    void this.showCached();
    void this.loadDetail();
    void this.comments.load(this.props.commentId);
    return [
      ...this.panel.ready(),
      // Reload the post as soon as the user may see it. Before that, the server sends neither its text nor
      // its comments.
      reaction(() => this.posts.expectedVisibility(this.props.postId), this.reloadIfVisible),
      // Reload when the language changes, because the server formats times in the app's language.
      reaction(() => texts.language, this.refresh),
      this.services.device.lifecycle.refreshWhenOutdated(this.refresh),
    ];
  }

  /** Called when a notification or link leads to this post while its page is already open. */
  onReopen({ commentId }: PageProps<'/community_post_image'>): void {
    if (!commentId) {
      this.refresh();
    } else {
      void this.loadDetail();
      void this.comments.load(commentId);
    }
  }

  close(): void {
    this.comments.close();
  }

  togglePostLike(): void {
    const { post } = this;
    if (post) this.posts.like(post.postId, !post.like);
  }

  /** Loads the post, and then updates its copy in the browsing history. */
  async loadDetail(): Promise<void> {
    this.hasFailed = false;
    const hasResponse = await this.posts.loadDetail(this.props.postId);
    runInAction(() => {
      this.hasFailed = !hasResponse;
    });
    const { post, comments } = this;
    // The request also fails if the user logs out, so that the next user's history doesn't contain the post.
    if (!hasResponse || !post || this.visibility !== 'ok') return;
    // The server has just answered, so retry loading the comments if that failed before.
    if (comments.list.failed) void comments.list.refetchLoaded();
    await this.saveBrowsingHistory(post);
  }

  /** A footprint contains a copy of the post, so restricted posts must not have one. */
  private async saveBrowsingHistory(post: Post): Promise<void> {
    const { posts, services } = this;
    if (posts.isCacheable(post.visible, post.authorId)) {
      await addFootprint(services, 'post', footprintOf(post));
    } else {
      await removeFootprint(services, 'post', post.postId);
    }
  }

  private async showCached(): Promise<void> {
    const cached = await cachedReply(() => FeedPost.getDetail(this.props.postId));
    if (cached) this.posts.mergeCachedDetail(cached);
  }

  private refresh(): void {
    void this.loadDetail();
    void this.comments.list.refetchLoaded();
  }

  /**
   * Reloads the post after the user has followed or unblocked the author. The server must receive this change
   * first, because the post is hidden until then.
   */
  private async reloadIfVisible(visibility: Visibility): Promise<void> {
    if (visibility !== 'ok') return;
    await mutationQueueOf(this.services).flush('follow', 'block');
    await Promise.all([this.loadDetail(), this.comments.list.refresh()]);
  }
}
