import { Code, ConnectError, type ServiceImpl } from '@connectrpc/connect';
import { type Mock, vi } from 'vitest';
import type { Comment as CommentService } from '@/api/schema/gen/feed/v1/feed_pb';
import { createDeferred } from '@/app/createDeferred';

/** The signed-in user. */
export const self = { userId: 7, nickname: '小满' };
/** The author of the post. */
export const author = { userId: 3, nickname: '南风' };
/** Another user, who writes all comments and replies unless a test says otherwise. */
export const guest = { userId: 5, nickname: '林屿' };

interface ServerComment {
  readonly id: number;
  readonly author: typeof guest;
  readonly content: string;
  readonly image: string;
  readonly mentions: Record<string, number>;
  /** For a reply, the id of the comment or reply that it answers. Otherwise 0. */
  readonly replyId: number;
  likeCount: number;
  /** The oldest reply comes first. */
  replies: readonly ServerComment[];
}

type CommentId = Pick<ServerComment, 'id'>;
type Handlers = ServiceImpl<typeof CommentService>;

/**
 * Fakes the comments of a post on the server. Like the real server, it sends the newest comments first, each
 * with its first two replies. The app requests the other replies in pages.
 */
export class FakeCommentServer {
  /** The newest comment comes first. */
  comments: readonly ServerComment[] = [];
  private lastId = 100;

  addComment(content = '', details?: Partial<ServerComment>): ServerComment {
    const comment = this.create({ content, ...details });
    this.comments = [comment, ...this.comments];
    return comment;
  }

  addComments(count: number, content?: string): void {
    for (let index = 0; index < count; index++) this.addComment(content);
  }

  addReply({ id: replyId }: CommentId, content = '', details?: Partial<ServerComment>): ServerComment {
    const thread = this.threadOf(replyId);
    const reply = this.create({ content, replyId, ...details });
    thread.replies = [...thread.replies, reply];
    return reply;
  }

  addReplies(comment: CommentId, count: number, content?: string): void {
    for (let index = 0; index < count; index++) this.addReply(comment, content);
  }

  /** Deletes a comment with its replies, or a single reply. */
  delete({ id }: CommentId): void {
    const isOther = (comment: ServerComment) => comment.id !== id;
    this.comments = this.comments.filter(isOther);
    for (const comment of this.comments) comment.replies = comment.replies.filter(isOther);
  }

  /** The number of all comments and replies. */
  get count(): number {
    return this.comments.flatMap((comment) => [comment, ...comment.replies]).length;
  }

  readonly getCommentList = vi.fn<Handlers['getCommentList']>(({ last, size }) => {
    const page = pageOf(this.comments, last, size);
    const list = page.list.map(({ id: commentId, replies, ...comment }) => ({
      ...comment,
      commentId,
      subCount: replies.length,
      subList: replies.slice(0, 2).map(toReplyInfo),
    }));
    return { ...page, list };
  });

  readonly getCommentSubList = vi.fn<Handlers['getCommentSubList']>(({ commentId, last, size }) => {
    const page = pageOf(this.threadOf(commentId).replies, last, size);
    return { ...page, list: page.list.map(toReplyInfo) };
  });

  readonly publish = vi.fn<Handlers['publish']>(({ content, image, mentions, replyId }) => {
    const details = { author: self, image, mentions };
    const { id: commentId } = replyId
      ? this.addReply({ id: replyId }, content, details)
      : this.addComment(content, details);
    return { commentId };
  });

  readonly deleteComment = vi.fn<Handlers['deleteComment']>(({ commentId: id }) => {
    this.delete({ id });
    return {};
  });

  readonly likeComment = vi.fn<Handlers['likeComment']>(({ commentId }) => {
    this.threadOf(commentId);
    return {};
  });

  private create(details: Partial<ServerComment>): ServerComment {
    this.lastId += 1;
    return {
      author: guest,
      content: '',
      image: '',
      mentions: {},
      replyId: 0,
      likeCount: 0,
      replies: [],
      ...details,
      id: this.lastId,
    };
  }

  /** Finds the comment that has this id or a reply with this id. Throws an error if it was deleted. */
  private threadOf(id: number): ServerComment {
    const thread = this.comments.find((comment) =>
      [comment, ...comment.replies].some((item) => item.id === id),
    );
    if (!thread) throw new ConnectError('该评论已删除', Code.NotFound);
    return thread;
  }
}

const toReplyInfo = ({ id: subCommentId, author: user, replies, ...reply }: ServerComment) => ({
  ...reply,
  subCommentId,
  user,
});

/** Returns the page after the item with the id `last`. The last page returns the cursor 0. */
function pageOf(items: readonly ServerComment[], last: number, size: number) {
  const start = items.findIndex(({ id }) => id === last) + 1;
  const list = items.slice(start, start + size);
  return { list, last: start + size < items.length ? list.at(-1)!.id : 0 };
}

type Method = Mock<(...args: never[]) => unknown>;

/**
 * Delays the response to the next request, or to the one with the given number. The server handles the request
 * immediately, but the app receives the response only when the test calls the returned function.
 */
export function delayResponse(method: Method, requestNumber = 1): () => void {
  const handle = method.getMockImplementation()!;
  const delay = createDeferred();
  for (let number = 1; number < requestNumber; number++) method.mockImplementationOnce(handle);
  method.mockImplementationOnce((...args) => {
    const response = handle(...args);
    return delay.promise.then(() => response);
  });
  return delay.resolve;
}

/**
 * The server still handles requests to these methods, but the app receives no responses until the test calls
 * the returned function.
 */
export function loseResponses(...methods: Method[]): () => void {
  const repairs = methods.map((method) => {
    const handle = method.getMockImplementation()!;
    method.mockImplementation((...args) => {
      handle(...args);
      return new Promise(() => {});
    });
    return () => method.mockImplementation(handle);
  });
  return () => {
    for (const repair of repairs) repair();
  };
}
