/*
 * Adds shortcuts for posts, comments and relations to the general test back end, so that tests can
 * act as a given user in one call. Each shortcut sends a real request with that user's token, and
 * only the approval of a post bypasses the client.
 */
import { type Client, Code } from '@connectrpc/connect';
import { expect } from 'vitest';
import { Comment, Post } from '@/api/schema/gen/feed/v1/feed_pb';
import { Blacklist, Relation } from '@/api/schema/gen/sns/v1/sns_pb';
import { TestBackend, type TestUser } from '../testBackend';

/** A back end for tests in which users publish posts and comments. */
export class TestPosts extends TestBackend {
  private postCount = 0;

  postsAs({ token }: TestUser): Client<typeof Post> {
    return this.client(Post, token);
  }

  commentsAs({ token }: TestUser): Client<typeof Comment> {
    return this.client(Comment, token);
  }

  /** Publishes and approves a post, and returns its id. */
  async publish(author: TestUser, fields: object = {}): Promise<number> {
    // Numbers the default contents "Post 1", "Post 2" and so on. With equal contents,
    // `Posts.publish` would take quick successive posts for a repeated request and return the
    // first one again.
    this.postCount += 1;
    const { postId } = await this.postsAs(author).publish({ content: `Post ${this.postCount}`, ...fields });
    this.approve('post', postId);
    return postId;
  }

  /** Comments on a post, or answers the comment `replyId`. Returns the id of the new comment. */
  async comment(author: TestUser, postId: number, content: string, replyId = 0): Promise<number> {
    return (await this.commentsAs(author).publish({ postId, content, replyId })).commentId;
  }

  async commentsFor(reader: TestUser, postId: number) {
    return (await this.commentsAs(reader).getCommentList({ postId, size: 20 })).list;
  }

  async canOpen(reader: TestUser, postId: number): Promise<boolean> {
    try {
      // A post that is answered without content counts as closed, so a post with deliberately
      // empty content would too.
      return (await this.postsAs(reader).getDetail({ postId })).content !== '';
    } catch (error) {
      // Any other error fails the test instead of passing for a closed post.
      expect(error).toMatchObject({ code: Code.NotFound });
      return false;
    }
  }

  async follow(follower: TestUser, followed: TestUser): Promise<void> {
    await this.client(Relation, follower.token).follow({ sourceId: followed.id });
  }

  async block(user: TestUser, blocked: TestUser): Promise<void> {
    await this.client(Blacklist, user.token).add({ sourceId: blocked.id });
  }

  async unblock(user: TestUser, blocked: TestUser): Promise<void> {
    await this.client(Blacklist, user.token).delete({ sourceId: blocked.id });
  }
}
