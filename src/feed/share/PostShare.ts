import { makeAutoObservable } from 'mobx';
import { FeedPost } from '@/api/client/feed';
import { PostStatus, PostVisible } from '@/api/schema/gen/feed/v1/feed_pb';
import { isUnderReview } from '@/app/addresses';
import type { PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { submissionsOf } from '@/app/sync/Submissions';
import { t } from '@/app/texts/texts';
import { SharePostContent } from '@/im/contents';
import { ShareController, type SharedLink } from '@/share/ShareController';
import { showConfirmDialog } from '@/ui_kit/dialogs/showConfirmDialog';
import { showTipDialog } from '@/ui_kit/dialogs/showTipDialog';
import { BlockingAction } from '@/ui_kit/feedback/BlockingAction';
import { showToast } from '@/ui_kit/feedback/overlay';
import type { Post } from '../store/Post';
import type { PostStore } from '../store/PostStore';
import { postStoreOf } from '../store/postStoreOf';
import { forwardSubmission } from './forwardSubmission';

/** Shares a post: on the user's own profile, as a card in chats, or as a link in other apps. */
export class PostShare implements PageController {
  readonly share: ShareController;
  private readonly posts: PostStore;

  constructor(
    private readonly services: Services,
    private readonly postId: number,
  ) {
    this.posts = postStoreOf(services);
    this.share = new ShareController(services, {
      createCard: () => createPostCard(this.post, this.posts),
      fetchLink: async () => (this.isPublic ? FeedPost.sharePost(postId) : undefined),
      canShareLink: ({ image }) => this.canSendToChats && !isUnderReview(image),
      explainRefusal: (link) => this.explainRefusal(link),
    });
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): void {
    this.share.ready();
    // Reloads the post, because it may have been approved or hidden since it was loaded.
    void this.posts.loadDetail(this.postId, { silent: true });
  }

  get post(): Post {
    return this.posts.post(this.postId)!;
  }

  /**
   * Whether the post can be sent to chats: it must be approved and visible to everyone. To share a link to the
   * post, the link's preview picture must be approved, too (see `canShareLink` above).
   */
  get canSendToChats(): boolean {
    return this.post.status === PostStatus.NORMAL && this.isPublic && this.posts.isAvailable(this.postId);
  }

  private get isPublic(): boolean {
    return this.post.visible === PostVisible.PUBLIC;
  }

  /** Forwards the post to the user's own profile. Resolves to false if the user cancels or if that fails. */
  async forward(): Promise<boolean> {
    // A post can be forwarded under the same conditions as its link can be shared.
    if (!(await this.share.loadShareableLink())) return false;
    if (!(await showConfirmDialog({ title: t('forwardPostQuestion') }))) return false;
    const { services, postId } = this;
    const forwardId = await new BlockingAction(services.reportError).run(() =>
      submissionsOf(services).submit(forwardSubmission, postId),
    );
    if (forwardId) showToast(t('shareSucceeded'));
    return forwardId !== undefined;
  }

  /** Tells the user why the post can't be shared. Only its author learns about the moderators' review. */
  private explainRefusal(link: SharedLink | undefined): void {
    const { status, authorId } = this.post;
    if (!this.isPublic) {
      showToast(t('onlyPublicShared'));
      return;
    }
    const isAuthor = this.posts.people.get(authorId).isSelf;
    if (!isAuthor) return;
    const isInReview = status === PostStatus.INIT || (link && isUnderReview(link.image));
    if (isInReview) {
      showToast(t('cannotShareInReview'));
    } else if (status === PostStatus.SENSITIVE) {
      void showTipDialog(`${t('cannotShareIntro')}\n${t('cannotShareReasons')}`, {
        title: t('cannotShareTitle'),
      });
    }
  }
}

/** Creates the chat message that shows the post as a card. */
function createPostCard({ postId, authorId, content, images, video }: Post, { people }: PostStore) {
  const author = people.get(authorId);
  const isVideo = Boolean(video?.videoUrl);
  return SharePostContent.create({
    id: postId,
    postType: Number(isVideo),
    image: (isVideo ? video?.coverUrl : images[0]?.url) ?? '',
    multi: Number(images.length > 1),
    text: content,
    userId: author.userId,
    nickname: author.nickname,
    avatar: author.avatar,
    vipLevel: author.vipLevel,
    isVerified: Number(author.isVerified),
  });
}
