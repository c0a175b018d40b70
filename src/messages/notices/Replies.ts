import { makeAutoObservable, observable } from 'mobx';
import { FeedComment, FeedPost } from '@/api/client/feed';
import { SnsReply } from '@/api/client/sns';
import type { SdReply } from '@/api/schema/gen/sns/v1/sns_pb';
import type { PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import type { PostStore } from '@/feed/store/PostStore';
import { postStoreOf } from '@/feed/store/postStoreOf';
import { peopleOf } from '@/people/People';
import { peoplePages } from '@/people/peoplePages';
import { openFastReply } from '@/post/reply/openFastReply';
import { NoticeList } from './NoticeList';

/** What others wrote under the user's posts and comments, or with his name in it. Each can be liked and answered. */
export class Replies implements PageController {
  readonly notices: NoticeList<SdReply>;
  /** What the user has liked here, by `subjectOf`. */
  private readonly liked = observable.set<string>();
  private readonly posts: PostStore;

  constructor(private readonly services: Services) {
    const pages = peoplePages(
      peopleOf(services),
      (last = 0) => SnsReply.getReplyList(last),
      ({ list, last }) => ({ items: list, next: last || undefined }),
    );
    this.notices = new NoticeList(services, 'pushReply', { ...pages, key: replyKey });
    this.posts = postStoreOf(services);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready() {
    return this.notices.ready();
  }

  isLiked(reply: SdReply): boolean {
    const post = reply.commentId ? undefined : this.posts.post(reply.postId);
    return this.liked.has(subjectOf(reply)) || (post?.like ?? reply.isLiking);
  }

  /** Shows at once, and goes back when the server refuses. */
  async like(reply: SdReply): Promise<void> {
    if (this.isLiked(reply)) return;
    const { postId, commentId } = reply;
    const subject = subjectOf(reply);
    this.liked.add(subject);
    const isLiked = await (commentId ? FeedComment.likeComment(commentId) : FeedPost.likePost(postId));
    if (!isLiked) this.liked.delete(subject);
    else if (!commentId) this.posts.syncPostLike(postId, true);
  }

  answer({ postId, commentId }: SdReply): Promise<boolean> {
    return openFastReply(this.services, postId, commentId);
  }
}

/** A notice may be about a comment, or about a post itself. */
const subjectOf = ({ postId, commentId }: SdReply) => (commentId ? `comment ${commentId}` : `post ${postId}`);

export const replyKey = ({ userId, postId, commentId }: SdReply) => `${userId} ${postId} ${commentId}`;
