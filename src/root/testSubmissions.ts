import { vi } from 'vitest';
import { PostReplyPerm, PostStatus, PostVisible } from '@/api/schema/gen/feed/v1/feed_pb';
import type { Services } from '@/app/services';
import { PostComments } from '@/post/comments/PostComments';
import { FastReply } from '@/post/reply/FastReply';
import { CommentPanelController } from '@/post/writing/CommentPanelController';
import { AppWorld, type Person } from '@/test/testWorld';

/** Default values for the fields that posts and comments have in common. */
const commonFields = {
  mentions: {},
  address: '',
  lat: 31.2,
  lng: 121.4,
  clubId: 0,
};

/** For tests of submissions: Ben submits posts, comments and places to the simulated server. */
export class SubmissionScene {
  private constructor(
    readonly world: AppWorld,
    private readonly ann: Person,
    readonly ben: Person,
  ) {}

  static async open(): Promise<SubmissionScene> {
    const world = await AppWorld.start();
    return new SubmissionScene(world, world.person('安'), world.person('本'));
  }

  /** Publishes a post by Ann with a comment and so many replies that the app loads them in several pages. */
  createCommentedPost() {
    const { posts } = this.world.backend;
    const post = posts.publish({
      ...commonFields,
      author: this.ann.id,
      content: '早',
      images: [],
      adminCode: '',
      sourceId: 0,
      status: PostStatus.NORMAL,
      visible: PostVisible.PUBLIC,
      replyPerm: PostReplyPerm.UNLIMITED,
      freeDownload: true,
      hiddenInMap: false,
    });
    const addComment = (content: string, threadId: number) =>
      posts.addComment({
        ...commonFields,
        image: '',
        postId: post.id,
        author: this.ann.id,
        content,
        threadId,
        replyId: threadId,
      });
    const comment = addComment('有人吗', 0);
    for (let count = 0; count < 14; count++) addComment(`第${count}句`, comment.id);
    return { postId: post.id, replyId: comment.id };
  }

  /** The number of posts, comments and places that Ben has created on the server. */
  countCreatedByBen(): number {
    const { posts, places } = this.world.backend;
    const placesOfBen = [...places.all.values()].filter(({ owner }) => owner === this.ben.id);
    return [...posts.of(this.ben.id), ...posts.commentsBy(this.ben.id), ...placesOfBen].length;
  }

  /** Ben's posts and comments, except deleted posts. */
  visibleFromBen() {
    const { posts } = this.world.backend;
    const existing = posts.of(this.ben.id).filter(({ status }) => status !== PostStatus.RECYCLED_BY_AUTHOR);
    return [...existing, ...posts.commentsBy(this.ben.id)];
  }
}

type CommentedPost = ReturnType<SubmissionScene['createCommentedPost']>;

/** After this time, the simulated server no longer treats an identical post as a repeated request. */
export const advanceClockByOneMinute = () => vi.setSystemTime(Date.now() + 60_000);

/** The two text fields for comments. */
export const commentFields = {
  comment(services: Services, { postId }: CommentedPost) {
    const panel = new CommentPanelController(services, new PostComments(services, postId));
    panel.ready();
    const { input } = panel.draft;
    return { read: () => input.text, write: input.append, send: panel.send };
  },
  'quick reply'(services: Services, { postId, replyId }: CommentedPost) {
    const reply = new FastReply(services, postId, replyId, () => {});
    reply.ready();
    return { read: () => reply.text, write: reply.write, send: reply.send };
  },
};
