import { makeAutoObservable, observable, runInAction } from 'mobx';
import { SnsReply } from '@/api/client/sns';
import type { SdReply } from '@/api/schema/gen/sns/v1/sns_pb';
import type { Disposer, PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { type MutationQueue, mutationQueueOf } from '@/app/sync/MutationQueue';
import type { PostStore } from '@/feed/store/PostStore';
import { postStoreOf } from '@/feed/store/postStoreOf';
import { peopleOf } from '@/people/People';
import { peopleListOptions } from '@/people/peopleListOptions';
import { commentStoreOf } from '@/post/comments/Comment';
import { openFastReply } from '@/post/reply/openFastReply';
import { NoticeList } from './NoticeList';

/** Replies to the user's posts and comments, and mentions of the user. Each can be liked and answered. */
export class Replies implements PageController {
  readonly notices: NoticeList<SdReply>;
  /** The user's likes and unlikes since the list was loaded. The keys come from `likeTargetOf`. */
  private readonly likes = observable.map<string, boolean>();
  private readonly posts: PostStore;
  private readonly mutationQueue: MutationQueue;

  constructor(private readonly services: Services) {
    this.mutationQueue = mutationQueueOf(services);
    const pages = peopleListOptions(
      peopleOf(services),
      (last = 0) => SnsReply.getReplyList(last),
      ({ list, last }, _, requestedAt) => ({
        items: list.map((reply) => ({ ...reply, isLiking: this.reconcileLike(reply, requestedAt) })),
        nextCursor: last || undefined,
      }),
    );
    this.posts = postStoreOf(services);
    const comments = commentStoreOf(services);
    const isDeleted = ({ postId, commentId }: SdReply) =>
      comments.get(commentId)?.isDeleted || this.posts.isRemovedFromLists(postId);
    this.notices = new NoticeList(services, 'pushReply', {
      ...pages,
      key: replyKey,
      select: (replies) => pages.select(replies).filter((reply) => !isDeleted(reply)),
    });
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): Disposer[] {
    const recordLike = (reply: Partial<SdReply>, like: boolean) =>
      runInAction(() => this.likes.set(likeTargetOf(reply), like));
    return [
      ...this.notices.ready(),
      this.mutationQueue.subscribe('like', (postId, like) => recordLike({ postId }, like)),
      this.mutationQueue.subscribe('commentLike', (commentId, like) => recordLike({ commentId }, like)),
      // Reloads the list, because the server also deletes the replies to a deleted comment.
      this.mutationQueue.onSettled('commentDeletion', this.notices.list.refetchLoaded),
    ];
  }

  onVisible(): Disposer {
    return this.notices.onVisible();
  }

  isLiked(reply: SdReply): boolean {
    const post = reply.commentId ? undefined : this.posts.post(reply.postId);
    return this.likes.get(likeTargetOf(reply)) ?? post?.like ?? reply.isLiking;
  }

  like(reply: SdReply): void {
    if (this.isLiked(reply)) return;
    const { postId, commentId } = reply;
    void this.mutationQueue.mutate(commentId ? 'commentLike' : 'like', commentId || postId, {
      from: false,
      to: true,
    });
  }

  /** Keeps the user's own like if it is newer than the server's value. */
  private reconcileLike({ postId, commentId, isLiking }: SdReply, requestedAt: number): boolean {
    const userValue = commentId
      ? this.mutationQueue.userValue('commentLike', commentId, { since: requestedAt })
      : this.mutationQueue.userValue('like', postId, { since: requestedAt });
    return userValue ?? isLiking;
  }

  openReply({ postId, commentId }: SdReply): Promise<boolean> {
    return openFastReply(this.services, postId, commentId);
  }
}

/** Identifies what the like button of a reply refers to: the comment, or the post if there is no comment. */
const likeTargetOf = ({ postId, commentId }: Partial<SdReply>) =>
  commentId ? `comment ${commentId}` : `post ${postId}`;

export const replyKey = ({ userId, postId, commentId }: SdReply) => `${userId} ${postId} ${commentId}`;
