/*
 * Checks which notices reach a user's chats, when they disappear again, and what the lists of
 * likes and replies return. Each test gets a new server with an author and a fan, lets users act
 * mostly through the service clients, and then looks at one or both sides: `visibleNotices` reads
 * the messages that were sent, while `likesOf` and `repliesTo` request the lists, which are
 * computed on each load. Loading the first page of a list also marks it as read, so the order and
 * number of loads matter in tests of `isUnread`.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { type SystemAccount, systemAccounts } from '@/api/client/systemAccounts';
import { Comment, Post, PostVisible } from '@/api/schema/gen/feed/v1/feed_pb';
import { CmdType, Conversation } from '@/api/schema/gen/im/v1/im_pb';
import { Like, Reply } from '@/api/schema/gen/sns/v1/sns_pb';
import { User } from '@/api/schema/gen/user/v1/user_pb';
import { parseRichText } from '@/ui_kit/richtext/parseRichText';
import { imUidOf } from '../accounts/users';
import { MINUTE } from '../clock';
import { placeReviewNotice } from '../moderation/reviews';
import type { Place } from '../places/places';
import { TestPosts } from '../posts/testPosts';
import { seedNotices } from '../seed/seedNotices';
import type { TestUser } from '../testBackend';

let server: TestPosts;
let author: TestUser;
let fan: TestUser;
beforeEach(async () => {
  server = await TestPosts.start();
  author = createUser('Author');
  fan = createUser('Fan');
});
afterEach(() => server.end());

function createUser(nickname: string): TestUser {
  const user = server.createUser();
  server.backend.users.patchProfile(user.id, { nickname });
  return user;
}

const comment = (user: TestUser, postId: number, content: string, fields: object = {}) =>
  server.client(Comment, user.token).publish({ postId, content, ...fields });
const likePost = (user: TestUser, postId: number) => server.client(Post, user.token).likePost({ postId });

const likesOf = async ({ token }: TestUser, request = {}) =>
  server.client(Like, token).getLikedList({ size: 20, ...request });
const repliesTo = async ({ token }: TestUser, request = {}) =>
  server.client(Reply, token).getReplyList({ size: 20, ...request });

const { admin, followers, likes, replies } = systemAccounts;

/** The notices that weren't withdrawn. */
function visibleNotices({ id }: TestUser, channel: SystemAccount): string[] {
  // Withdrawn messages stay in the chat and only their state records it, so they are filtered out
  // here. A message without a state counts as visible.
  const { log } = server.backend.messenger.chats;
  return server
    .chatOf(id, channel)
    .filter((message) => !log.stateOf(message.id)?.revokedBy)
    .map(({ content }) => JSON.parse(content).english.text.content);
}

describe('a notice', () => {
  test('names the user who caused it', async () => {
    const postId = await server.publish(author);
    await server.follow(fan, author);
    await likePost(fan, postId);
    await comment(fan, postId, '', { image: 'seed/photos/1.jpg' });
    expect(visibleNotices(author, followers)).toEqual(['Fan followed you']);
    expect(visibleNotices(author, likes)).toEqual(['Fan liked your post']);
    expect(visibleNotices(author, replies)).toEqual(['Fan replied to you: [Image]']);
  });

  test('shows the alias that the receiver has chosen for the other user', async () => {
    // The name is written into the text when the notice is sent, so the alias must be set before
    // the follow.
    server.backend.relations.setRemark(author.id, fan.id, 'Landlord');
    await server.follow(fan, author);
    expect(visibleNotices(author, followers)).toEqual(['Landlord followed you']);
  });

  test('about a comment is removed when the comment is deleted', async () => {
    const { commentId } = await comment(fan, await server.publish(author), 'Nice');
    // Proves that there was a notice to remove. Otherwise, the empty list at the end would mean
    // nothing.
    expect(visibleNotices(author, replies)).toHaveLength(1);
    await server.client(Comment, fan.token).deleteComment({ commentId });
    expect(visibleNotices(author, replies)).toEqual([]);
  });

  test('about a new post is removed when the post is deleted', async () => {
    // The fan must follow first, because the followers are looked up when the post is announced.
    await server.follow(fan, author);
    const postId = await server.publish(author);
    expect(visibleNotices(fan, admin)).toEqual([expect.stringContaining(`id=${postId}>`)]);
    await server.client(Post, author.token).deletePost({ postId });
    expect(visibleNotices(fan, admin)).toEqual([]);
  });

  test('is removed when the user who caused it deletes their account', async () => {
    await comment(fan, await server.publish(author), 'Nice');
    await server.client(User, fan.token).deregister({});
    expect(visibleNotices(author, replies)).toEqual([]);
  });
});

describe('when a user blocks someone, the server', () => {
  test('removes notices about the blocked user, and keeps all other notices', async () => {
    const friend = createUser('Friend');
    const postId = await server.publish(author);
    for (const user of [friend, fan]) {
      await likePost(user, postId);
      await comment(user, postId, 'Nice');
    }
    await server.follow(fan, author);
    // The author has to follow the fan to be told about the fan's next post, the one notice
    // expected in the admin channel.
    await server.follow(author, fan);
    await server.publish(fan);
    expect(visibleNotices(author, admin)).toHaveLength(1);

    await server.block(author, fan);

    expect(visibleNotices(author, likes)).toEqual(['Friend liked your post']);
    expect(visibleNotices(author, replies)).toEqual(['Friend replied to you: Nice']);
    expect(visibleNotices(author, followers)).toEqual([]);
    expect(visibleNotices(author, admin)).toEqual([]);
  });

  test('also removes the notices of the demo data about the blocked user', async () => {
    const { relations, users } = server.backend;
    // The relation is filled directly here, and `seedNotices` has to turn it into a notice. The
    // block can withdraw that notice only if it was recorded in `sent` like others, because
    // removal searches there.
    relations.follows.add(fan.id, author.id);
    seedNotices(server.backend, users.getExisting(author.id));
    expect(visibleNotices(author, followers)).toEqual(['Fan followed you']);
    await server.block(author, fan);
    expect(visibleNotices(author, followers)).toEqual([]);
  });

  test('sends the app only one reload command for each changed list of notices', async () => {
    await likePost(fan, await server.publish(author));
    await likePost(fan, await server.publish(author, { content: 'Hi again' }));
    await server.follow(fan, author);
    // The spy starts after the likes and the follow, so it counts only commands from the two
    // blocks.
    const sendCommand = vi.spyOn(server.backend.messenger.chats.commands, 'send');
    await server.block(author, fan);
    // Withdrawn notices stay in `sent`, so the second block finds the same ones again, but must
    // not cause another reload.
    await server.block(author, fan);
    const reloads = sendCommand.mock.calls.filter(
      ([uid, command]) => uid === imUidOf(author.id) && command === CmdType.SyncMessageExtra,
    );
    const channels = reloads.map(([, , param]) => param?.channel_id);
    // Two likes and one follow change two lists, so two commands are expected, in either order.
    expect(channels.sort()).toEqual([followers, likes].sort());
  });

  test('stops notifying the blocked user of mentions on the blocker’s posts', async () => {
    const postId = await server.publish(author);
    const friend = createUser('Friend');
    const mentions = { Fan: fan.id };
    await comment(friend, postId, '@Fan Look', { mentions });
    await server.block(author, fan);
    await comment(friend, postId, '@Fan is gone for good', { mentions });
    // The first notice came from the friend, not the blocker, so blocking leaves it in the chat.
    // The list is computed from current permissions, so it loses even the first mention.
    expect(visibleNotices(fan, replies)).toEqual(['Friend mentioned you: @Fan Look']);
    expect((await repliesTo(fan)).list).toEqual([]);
  });
});

/**
 * Both lists share the code for read times, so the same tests run for each with its own way to act
 * and to load.
 */
const lists = [
  ['likes', { act: likePost, load: likesOf }],
  ['replies', { act: (user: TestUser, postId: number) => comment(user, postId, 'Nice'), load: repliesTo }],
] as const;

describe('the lists of received likes and replies', () => {
  test.each(lists)('mark new %s as read once the app has loaded them', async (_, { act, load }) => {
    const postId = await server.publish(author);
    await act(fan, postId);
    expect((await load(author)).list).toMatchObject([{ userId: fan.id, postId, isUnread: true }]);
    // The second load gets the time of the first as `readUntil`. The comparison is strict, so the
    // like or reply counts as read even if the clock hasn't moved in between.
    expect((await load(author)).list).toMatchObject([{ isUnread: false }]);
  });

  test.each(lists)(
    'mark new %s as unread on every page, not only on the first page',
    async (_, { act, load }) => {
      const postId = await server.publish(author);
      await act(fan, postId);
      await load(author);
      // Three new users act a minute apart, after the fan's entry was read. Pages of two then hold
      // the two newest, and one new entry with the fan's old one.
      for (let n = 0; n < 3; n++) {
        server.clockOffset += MINUTE;
        await act(server.createUser(), postId);
      }
      const first = await load(author, { size: 2 });
      // The cursor makes `openPage` return the earlier read time again. With the time of the first
      // page, which has just been stored, the third new entry would appear as read.
      const second = await load(author, { size: 2, last: first.last });
      expect(first.list.map(({ isUnread }) => isUnread)).toEqual([true, true]);
      expect(second.list.map(({ isUnread }) => isUnread)).toEqual([true, false]);
    },
  );
});

test('the number of likes on a profile matches the list of received likes', async () => {
  const postId = await server.publish(author);
  const deletedPost = await server.publish(author, { content: 'Oops' });
  const { commentId } = await comment(author, postId, 'First');
  const blockedUser = server.createUser();
  // Five likes are given in the whole test, and two don't count: the author's own and that of the
  // blocked user.
  for (const user of [author, fan, blockedUser]) await likePost(user, postId);
  await likePost(fan, deletedPost);
  await server.client(Comment, fan.token).likeComment({ commentId });
  await server.client(Post, author.token).deletePost({ postId: deletedPost });
  await server.block(author, blockedUser);

  // The fan's likes of the post, the deleted post and the comment.
  expect((await likesOf(author)).list).toHaveLength(3);
  const profile = await server.client(User, fan.token).getHomepage({ sourceId: author.id });
  expect(profile.likedCount).toBe(3);
});

describe('a user who is mentioned in a post', () => {
  // A function, because `fan` gets its value only in `beforeEach`, after this block has run.
  const post = () => ({ content: '@Fan Coming?', mentions: { Fan: fan.id } });

  test('gets a notice, and finds the post in the list of replies and mentions', async () => {
    const postId = await server.publish(author, post());
    expect(visibleNotices(fan, replies)).toEqual(['Author mentioned you in a post']);
    const entry = { userId: author.id, postId, commentId: 0, ...post() };
    expect((await repliesTo(fan)).list).toMatchObject([{ ...entry, isUnread: true, isLiking: false }]);
    await likePost(fan, postId);
    expect((await repliesTo(fan)).list).toMatchObject([{ isLiking: true }]);
  });

  test('gets no notice if the post is private', async () => {
    await server.publish(author, { ...post(), visible: PostVisible.PRIVATE });
    expect((await repliesTo(fan)).list).toEqual([]);
    expect(visibleNotices(fan, replies)).toEqual([]);
  });

  test('no longer finds the post in the list of replies and mentions after its deletion', async () => {
    const postId = await server.publish(author, post());
    await server.client(Post, author.token).deletePost({ postId });
    expect((await repliesTo(fan)).list).toEqual([]);
    const { list } = await server.client(Conversation, fan.token).sync({ lastMsgSeqs: '' });
    // The whole chat must be gone, not just its message.
    expect(list.map(({ channelId }) => channelId)).not.toContain(replies);
  });
});

describe('a name or comment that looks like markup', () => {
  // Returns the text of every piece that the parser doesn't treat as plain text, so an empty array
  // means that no markup was recognised.
  const linksIn = (text: string) =>
    parseRichText(text, { links: true }).flatMap((piece) => (piece.kind === 'text' ? [] : piece.text));

  const markups = ['https://a.cn', '[1003]', '</uri><uri=https://a.cn>x'];
  test.each(markups)('is shown as plain text in a notice: %s', async (markup) => {
    const troublemaker = createUser(markup);
    await server.follow(fan, troublemaker);
    await server.publish(troublemaker);
    await comment(troublemaker, await server.publish(fan), markup);
    // The markup is tried both as a name and as a comment. The notice of the new post may contain
    // only its own link, and the reply notice none.
    expect(visibleNotices(fan, admin).map(linksIn)).toEqual([['Take a look']]);
    expect(visibleNotices(fan, replies).map(linksIn)).toEqual([[]]);
  });

  test('doesn’t break the “Edit it” link in the notice about a rejected place', () => {
    const place = { id: 1, name: '[1003] Café' } as Place;
    expect(linksIn(placeReviewNotice(place, false).en)).toEqual(['Edit it']);
  });
});
