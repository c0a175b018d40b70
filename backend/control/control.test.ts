/*
 * Tests the developer commands by sending each one by name with a JSON body and then looking at
 * the outcome, mostly through the API as the user concerned would see it. Where the API is less
 * direct, tests read the back end's data or the notices and chats that the server collected. Two
 * users, Anna and Ben, usually play the one who acts and the one who is affected.
 */
import { Code } from '@connectrpc/connect';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { systemAccounts } from '@/api/client/systemAccounts';
import { Club, PlaceCategory } from '@/api/schema/gen/club/v1/club_pb';
import { Post } from '@/api/schema/gen/feed/v1/feed_pb';
import { Product } from '@/api/schema/gen/product/v1/product_pb';
import { Visit } from '@/api/schema/gen/sns/v1/sns_pb';
import { User } from '@/api/schema/gen/user/v1/user_pb';
import { LocationContent, TextContent } from '@/im/contents';
import { imUidOf, userIdOf } from '../accounts/users';
import { TestBackend, type TestUser } from '../testBackend';

let server: TestBackend;
let anna: TestUser;
let ben: TestUser;
// A new server for each test lets the tests compare whole lists and exact balances, because
// nothing is left over from other tests.
beforeEach(async () => {
  server = await TestBackend.start();
  anna = server.createUser();
  ben = server.createUser();
});
afterEach(() => server.end());

/**
 * Publishes a post and approves it right away, for tests in which other users or commands work
 * with a visible post.
 */
async function publishPost(author: { token: string }): Promise<number> {
  const { postId } = await server.client(Post, author.token).publish({ content: 'Hi' });
  server.approve('post', postId);
  return postId;
}

describe('the developer command', () => {
  // Each row has a title, a command, its body and the expected message. Some bodies lack more than
  // one field, so they also fix the order of the checks: "visit" has no `to`, but the unknown
  // `from` must be reported first. `toThrow` looks for a part of the message, so the list of kinds
  // may go on after "face".
  test.each([
    ['an unknown name', 'dance', {}, 'There is no control "dance"'],
    ['an unknown user', 'visit', { from: 999_999 }, 'There is no user 999999'],
    ['a missing number', 'sparks', {}, '"userId" must be a number'],
    ['an invalid choice', 'review', { kind: 'song' }, '"kind" must be one of: picture, face'],
  ])('rejects %s with an explanation', async (_, name, body, message) => {
    await expect(server.control(name, body)).rejects.toThrow(message);
  });

  test('reports in English that a post doesn’t exist', async () => {
    // Anna exists, so the post is the only thing wrong with this request.
    const like = server.control('like', { from: anna.id, post: 999_999 });
    await expect(like).rejects.toThrow('This post is no longer available');
  });

  test('"visit" records a user’s visit to another user’s profile', async () => {
    await server.control('visit', { from: anna.id, to: ben.id, byPin: true });
    const { list } = await server.client(Visit, ben.token).getVisitorList({});
    // The command's `byPin` arrives in the API as `isByShadow`. The list must hold exactly one
    // visit, whose other fields don't matter.
    expect(list).toEqual([expect.objectContaining({ userId: anna.id, isByShadow: true, isUnread: true })]);
  });

  test('"follow" makes a user follow another user, who is notified', async () => {
    await server.control('follow', { from: anna.id, to: ben.id });
    // The follower comes first and the followed user second, so this also checks the direction.
    expect(server.backend.relations.follows.has(anna.id, ben.id)).toBe(true);
    expect(server.noticesTo(ben.id, systemAccounts.followers)).toEqual([
      expect.stringContaining('followed you'),
    ]);
  });

  test('"like" likes a post and notifies its author', async () => {
    const postId = await publishPost(ben);
    await server.control('like', { from: anna.id, post: postId });
    // Read with Anna's token, because she is the one who liked the post.
    expect((await server.client(Post, anna.token).getDetail({ postId })).like).toBe(true);
    expect(server.noticesTo(ben.id, systemAccounts.likes)).toEqual([
      expect.stringContaining('liked your post'),
    ]);
  });

  // `text` is a shortcut that the command wraps in a text content. Anything passed as `content`
  // must arrive unchanged.
  test.each([
    ['a text', { text: 'Hi' }, { type: TextContent.type, text: { content: 'Hi' } }],
    [
      'any other content',
      { content: { type: LocationContent.type, location: { lat: 1.5, lng: 2.5 } } },
      { type: LocationContent.type, location: { lat: 1.5, lng: 2.5 } },
    ],
  ])('"say" sends a message with %s', async (_, message, expected) => {
    await server.control('say', { from: anna.id, to: ben.id, ...message });
    const received = server.chatOf(ben.id, imUidOf(anna.id));
    // Messages carry their content as a JSON string, so it is parsed before the comparison. This
    // way the order of the keys doesn't matter.
    expect(received.map(({ content }) => JSON.parse(content))).toEqual([expected]);
  });

  test('"sparks" adds Sparks, the app’s currency, to a user’s balance', async () => {
    await server.control('sparks', { userId: anna.id, amount: 5 });
    // The balance of a new user starts at 0, so it must now equal the added amount.
    expect((await server.client(Product, anna.token).getCoin({})).coin).toBe(5);
  });

  test('"member" starts a user’s membership, and "end" ends it', async () => {
    // Asks the server anew at each call, so the same check works before and after the membership
    // ends.
    const isMember = async () => (await server.client(Product, anna.token).getMemberInfo({})).valid;
    await server.control('member', { userId: anna.id, months: 1 });
    expect(await isMember()).toBe(true);
    await server.control('end', { userId: anna.id, what: 'membership' });
    expect(await isMember()).toBe(false);
  });

  test('"expire" logs a user out', async () => {
    await server.control('expire', { userId: anna.id });
    // Uses the token that Anna got when she was created, which must no longer be accepted.
    await expect(server.client(User, anna.token).getProfile({})).rejects.toMatchObject({
      code: Code.Unauthenticated,
    });
  });

  test('"review" approves or rejects content that waits for a review', async () => {
    // Published without `publishPost`, because that would already approve the post.
    const { postId } = await server.client(Post, anna.token).publish({ content: 'Hi' });
    const readAsBen = () => server.client(Post, ben.token).getDetail({ postId });
    await server.control('review', { kind: 'post', id: postId, approved: true });
    await expect(readAsBen()).resolves.toMatchObject({ content: 'Hi' });
    // Rejects the post that was just approved, so a later review must be able to overturn an
    // earlier one. Ben, who could read it a moment ago, now gets "not found".
    await server.control('review', { kind: 'post', id: postId, approved: false });
    await expect(readAsBen()).rejects.toMatchObject({ code: Code.NotFound });
  });

  test('"offline" unpublishes a place and notifies the place’s owner', async () => {
    const form = { name: 'Harbour', placeCategory: PlaceCategory.BAR, lat: 31.2, lng: 121.4 };
    await server.client(Club, anna.token).applyClub(form);
    // The place is the only one on this new server, so the first value is the one that Anna
    // applied for.
    const clubId = [...server.backend.places.all.values()][0]!.id;
    // Approved first, so that "offline" has a published place to take down.
    server.approve('place', clubId);
    await server.control('offline', { place: clubId });
    await expect(server.client(Club, ben.token).getClubDetail({ clubId })).rejects.toMatchObject({
      code: Code.NotFound,
    });
    // Only the last notice counts, because the earlier approval may have sent one from the same
    // account.
    expect(server.noticesTo(anna.id, systemAccounts.reviews).at(-1)).toContain(
      'Your place “Harbour” wasn’t approved',
    );
  });

  test('"more-chats" fills a user’s chat list with messages from new users', async () => {
    await server.control('more-chats', { to: anna.id, count: 3, messages: 2 });
    const chats = server.backend.messenger.history.conversations(imUidOf(anna.id), new Map(), 10);
    const nicknameOf = (uid = '') => server.backend.users.get(userIdOf(uid)!)?.profile.nickname;
    // The newest chat comes first. `addChats` dates each chat a minute before the previous one, so
    // the users appear in the order of their creation. Nobody has opened the chats, so both
    // messages of each are unread.
    expect(chats.map(({ channelId, unread }) => ({ from: nicknameOf(channelId), unread }))).toEqual([
      { from: '用户1', unread: 2 },
      { from: '用户2', unread: 2 },
      { from: '用户3', unread: 2 },
    ]);
  });

  test('"more-messages" fills a chat with copies of its messages', async () => {
    await server.control('say', { from: anna.id, to: ben.id, text: 'one' });
    await server.control('say', { from: ben.id, to: anna.id, text: 'two' });
    await server.control('more-messages', { from: anna.id, to: ben.id, count: 4 });
    const senders = server.chatOf(anna.id, imUidOf(ben.id)).map(({ from }) => from);
    // Two originals and four copies make six. The copies take turns, starting with the second
    // original: Ben, Anna, Ben, Anna. With her own original, Anna has sent three.
    expect(senders).toHaveLength(6);
    expect(senders.filter((uid) => uid === imUidOf(anna.id))).toHaveLength(3);
  });

  test('"more-posts" publishes copies of the existing posts', async () => {
    await publishPost(anna);
    await server.control('more-posts', { count: 3 });
    // One original and three copies make four. With a single original, `n % 1` is always 0, so
    // each copy has its text.
    expect(server.backend.posts.newest().map(({ content }) => content)).toEqual(Array(4).fill('Hi'));
  });
});
