import { PostReplyPerm, PostStatus, PostType, PostVisible } from '@/api/schema/gen/feed/v1/feed_pb';
import { type Clock, SECOND } from '../clock';
import { Links } from '../people/relations';
import { hasValues } from '../storage/hasValues';
import type { Collection, Index, Store } from '../storage/store';

export interface Picture {
  path: string;
  width: number;
  height: number;
}

export interface Post {
  id: number;
  author: number;
  at: number;
  content: string;
  mentions: Record<string, number>;
  images: Picture[];
  video?: { path: string; cover: Picture; seconds: number };
  address: string;
  lat: number;
  lng: number;
  /** The region in which the author published the post. Empty if the post has no position. */
  adminCode: string;
  hiddenInMap: boolean;
  clubId: number;
  visible: PostVisible;
  replyPerm: PostReplyPerm;
  freeDownload: boolean;
  status: PostStatus;
  /** If this post only forwards another one, the id of the original post. Otherwise 0. */
  sourceId: number;
}

export interface Comment {
  id: number;
  postId: number;
  author: number;
  at: number;
  content: string;
  image: string;
  mentions: Record<string, number>;
  /** The comment to which this reply belongs. 0 for a comment on the post itself. */
  threadId: number;
  /** The comment or reply that this one answers. */
  replyId: number;
}

export const emptyPost: Omit<Post, 'id' | 'at' | 'author'> = {
  content: '',
  mentions: {},
  images: [],
  address: '',
  lat: 0,
  lng: 0,
  adminCode: '',
  clubId: 0,
  hiddenInMap: false,
  freeDownload: true,
  visible: PostVisible.PUBLIC,
  replyPerm: PostReplyPerm.UNLIMITED,
  status: PostStatus.NORMAL,
  sourceId: 0,
};

/** Creates a post that forwards another one and has no content of its own. */
export const forwardOf = (source: Post, author: number): Omit<Post, 'id' | 'at'> => ({
  ...emptyPost,
  author,
  sourceId: source.id,
  hiddenInMap: true,
  freeDownload: false,
});

export const emptyComment: Omit<Comment, 'id' | 'at' | 'author' | 'postId'> = {
  content: '',
  image: '',
  mentions: {},
  threadId: 0,
  replyId: 0,
};

/**
 * If a user sends an identical post or comment within this time, the app has probably repeated a request
 * whose response was lost.
 */
const REPEAT_PERIOD_MS = 10 * SECOND;

export class Posts {
  readonly all: Collection<Post>;
  readonly comments: Collection<Comment>;
  /** Links from users to the posts that they like. */
  readonly likes: Links;
  /** Links from users to the comments that they like. */
  readonly commentLikes: Links;
  private readonly byAuthor: Index<Post>;
  private readonly bySource: Index<Post>;
  private readonly commentsByPost: Index<Comment>;
  private readonly commentsByAuthor: Index<Comment>;

  constructor(
    private readonly store: Store,
    private readonly now: Clock,
  ) {
    this.all = store.collection('posts');
    this.comments = store.collection('comments');
    this.likes = new Links(store, 'postLikes', now);
    this.commentLikes = new Links(store, 'commentLikes', now);
    this.byAuthor = this.all.indexBy((post) => post.author);
    this.bySource = this.all.indexBy((post) => post.sourceId || undefined);
    this.commentsByPost = this.comments.indexBy((comment) => comment.postId);
    this.commentsByAuthor = this.comments.indexBy((comment) => comment.author);
  }

  /** All posts, newest first. */
  newest(): Post[] {
    return [...this.all.values()].sort(byNewest);
  }

  of(author: number): Post[] {
    return this.byAuthor.of(author).sort(byNewest);
  }

  forwardCount(postId: number): number {
    return this.bySource.of(postId).filter(isAvailable).length;
  }

  /** Adds a post. If the author has just published the same post, returns the existing one instead. */
  publish(post: Omit<Post, 'id' | 'at'>, at = this.now()): Post {
    const latest = this.of(post.author)[0];
    const isRecent = latest && isAvailable(latest) && at - latest.at < REPEAT_PERIOD_MS;
    if (isRecent && hasValues({ ...latest, status: post.status }, post)) return latest;
    return this.add(post, at);
  }

  /** Adds a post, even if the author has just published the same one. */
  add(post: Omit<Post, 'id' | 'at'>, at: number): Post {
    const id = this.store.nextNumber('post', 10_001);
    return this.all.put(id, { ...post, id, at });
  }

  commentsOf(postId: number): Comment[] {
    return this.commentsByPost.of(postId);
  }

  commentsBy(author: number): Comment[] {
    return this.commentsByAuthor.of(author);
  }

  repliesTo(comment: Comment): Comment[] {
    return this.commentsOf(comment.postId).filter((reply) => reply.threadId === comment.id);
  }

  /** Adds a comment. If the author has just written the same comment, returns the existing one instead. */
  addComment(comment: Omit<Comment, 'id' | 'at'>, at = this.now()): Comment {
    const latest = this.commentsByAuthor.of(comment.author).at(-1);
    if (latest && at - latest.at < REPEAT_PERIOD_MS && hasValues(latest, comment)) return latest;
    const id = this.store.nextNumber('comment', 50_001);
    return this.comments.put(id, { ...comment, id, at });
  }

  /** Deletes a comment and its replies. */
  deleteComment(comment: Comment): void {
    for (const reply of this.repliesTo(comment)) this.comments.delete(reply.id);
    this.comments.delete(comment.id);
  }
}

/** The paths of a post's pictures and video in the object store. */
export const filesOf = ({ images, video }: Post): string[] => [
  ...images.map(({ path }) => path),
  ...(video ? [video.cover.path, video.path] : []),
];

/** The path of the picture that represents a post in lists. Empty for a post without pictures. */
export const coverOf = ({ images, video }: Post): string => images[0]?.path ?? video?.cover.path ?? '';

export const typeOf = (post: Post) => (post.video ? PostType.VIDEO : PostType.PICTURE);

export const isAvailable = ({ status }: Post) =>
  status !== PostStatus.RECYCLED_BY_AUTHOR && status !== PostStatus.RECYCLED_BY_ADMIN;

const byNewest = (a: Post, b: Post) => b.at - a.at || b.id - a.id;
