import { Code } from '@connectrpc/connect';
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest';
import { Comment, Post, PostReplyPerm, PostStatus, PostVisible } from '@/api/schema/gen/feed/v1/feed_pb';
import { CmdType, Conversation, Message } from '@/api/schema/gen/im/v1/im_pb';
import { Search } from '@/api/schema/gen/search/v1/search_pb';
import { Blacklist, Like, Relation, Reply } from '@/api/schema/gen/sns/v1/sns_pb';
import { AlbumPermission, User, UserSetting } from '@/api/schema/gen/user/v1/user_pb';
import { systemAccounts } from '@/im/client/systemAccounts';
import { parseRichText } from '@/ui_kit/richtext/parseRichText';
import { imUidOf } from '../accounts/users';
import { day, minute } from '../clock';
import { placeReviewNotice } from '../moderation/reviews';
import type { Club } from '../places/clubs';
import { TestBackend } from '../testBackend';

type Person = ReturnType<TestBackend['createUser']>;

let server: TestBackend;
let anna: Person;
let ben: Person;
beforeAll(async () => {
  server = await TestBackend.start();
  server.backend.reviews.approveAfterMs = undefined;
  anna = server.createUser();
  ben = server.createUser();
});
afterAll(() => server.end());

const postsOf = ({ token }: Person) => server.client(Post, token);
const commentsOf = ({ token }: Person) => server.client(Comment, token);

let written = 0;

/** Publishes and approves a post. */
async function publish(author: Person, fields: object = {}): Promise<number> {
  written += 1;
  const { postId } = await postsOf(author).publish({ content: `No. ${written}`, ...fields });
  await server.control('review', { kind: 'post', id: postId, approved: true });
  return postId;
}

describe('paging', () => {
  /** Reads a feed to its end like the app, which ignores the posts of a later page if its cursor is 0. */
  async function readFeed(reader: Person, betweenPages = async () => {}): Promise<number[]> {
    const seen: number[] = [];
    for (let last = 0, pages = 0; ; pages += 1) {
      const page = await postsOf(reader).getListByPublic({ last, size: 20 });
      if (page.last !== 0 || pages === 0) seen.push(...page.list.map(({ postId }) => postId));
      if (page.last === 0) return seen;
      last = page.last;
      await betweenPages();
    }
  }

  test.each([3, 14, 20, 21, 34, 36, 55])(
    'a feed of %i posts is complete, without duplicates, and sorted from new to old',
    async (count) => {
      const reader = server.createUser();
      // Hides the posts of other tests.
      for (const post of server.backend.posts.newest()) {
        server.backend.posts.all.patch(post.id, { status: PostStatus.RECYCLED_BY_ADMIN });
      }
      const ids: number[] = [];
      for (let n = 0; n < count; n++) ids.push(await publish(anna));
      // Ids don't always increase with time: demo posts are stored in a different order.
      const oldest = ids.pop()!;
      server.backend.posts.all.patch(oldest, { at: 1 });
      expect(await readFeed(reader)).toEqual([...ids.reverse(), oldest]);
    },
  );

  test('posts that are published or deleted while a user reads a feed cause no gaps or duplicates', async () => {
    const before = await readFeed(ben);
    const [, second] = before;
    const publishAndDelete = async () => {
      await publish(anna);
      await postsOf(anna).deletePost({ postId: second! });
    };
    expect(await readFeed(ben, publishAndDelete)).toEqual(before);
  });

  test('comments and replies can be read page by page', async () => {
    const postId = await publish(anna);
    const say = (n: number, replyId = 0) => commentsOf(ben).publish({ postId, replyId, content: `${n}` });
    for (let n = 0; n < 25; n++) await say(n);
    const first = await commentsOf(anna).getCommentList({ postId, size: 20 });
    const rest = await commentsOf(anna).getCommentList({ postId, size: 20, last: first.last });
    const texts = [...first.list, ...rest.list].map(({ content }) => Number(content));
    expect(texts).toEqual(Array.from({ length: 25 }, (_, n) => 24 - n));
    expect(rest.last).toBe(0);

    const commentId = first.list[0]!.commentId;
    for (let n = 0; n < 12; n++) await say(n, commentId);
    const [thread] = (await commentsOf(anna).getCommentList({ postId, size: 20 })).list;
    expect(thread).toMatchObject({ commentId, subCount: 12, subList: [{ content: '0' }, { content: '1' }] });
    const replies = await commentsOf(anna).getCommentSubList({ postId, commentId, size: 10 });
    const more = await commentsOf(anna).getCommentSubList({
      postId,
      commentId,
      size: 10,
      last: replies.last,
    });
    expect([...replies.list, ...more.list].map(({ content }) => Number(content))).toEqual([
      ...Array(12).keys(),
    ]);
  });
});

describe('visibility of posts', () => {
  const sees = async (reader: Person, postId: number) => {
    const { list } = await postsOf(reader).getListByUser({ sourceId: anna.id, size: 20 });
    const opens = await postsOf(reader)
      .getDetail({ postId })
      .then(
        ({ content }) => content !== '',
        () => false,
      );
    expect(list.some((post) => post.postId === postId)).toBe(opens);
    return opens;
  };

  test('private, followers-only and unreviewed posts are visible only to the users they are meant for', async () => {
    const fan = server.createUser();
    await server.client(Relation, fan.token).follow({ sourceId: anna.id });
    const forAll = await publish(anna);
    const forFans = await publish(anna, { visible: PostVisible.ONLY_FOLLOWERS });
    const forNobody = await publish(anna, { visible: PostVisible.PRIVATE, content: 'My #secret' });
    const { postId: unreviewed } = await postsOf(anna).publish({ content: 'Nobody looked at this yet' });
    const stranger = server.createUser();
    const table = [];
    for (const postId of [forAll, forFans, forNobody, unreviewed]) {
      table.push([await sees(anna, postId), await sees(fan, postId), await sees(stranger, postId)]);
    }
    expect(table).toEqual([
      [true, true, true],
      [true, true, false],
      [true, false, false],
      [true, false, false],
    ]);
    // Followers can't share a post that is only for followers.
    await expect(postsOf(fan).sharePost({ postId: forFans })).rejects.toThrow('不能分享');
    await expect(postsOf(fan).forward({ originalPostId: forFans })).rejects.toThrow('不能分享');
    // Other users get only the author and the reason why the post is hidden.
    await commentsOf(anna).publish({ postId: forNobody, content: 'A note to myself' });
    expect(await postsOf(fan).getDetail({ postId: forNobody })).toMatchObject({
      visible: PostVisible.PRIVATE,
      author: { userId: anna.id },
      content: '',
    });
    expect((await commentsOf(fan).getCommentList({ postId: forNobody, size: 20 })).list).toEqual([]);
    const topic = { tag: 'secret', page: 1, pageSize: 20 };
    expect((await server.client(Search, fan.token).queryUsersByTags(topic)).list).toEqual([]);
  });

  test('a post reveals only the approximate position of its author, and none if the author hides it', async () => {
    const author = server.createUser();
    const stranger = server.createUser();
    const everywhere = { latMin: -90, latMax: 90, lngMin: -180, lngMax: 180 };
    const positionsOf = async (postId: number) => {
      const { lat, lng } = await postsOf(stranger).getDetail({ postId });
      const { postList } = await server.client(Search, stranger.token).queryMapHome(everywhere);
      const marker = postList.find(({ id }) => id === postId);
      return [lat, lng, marker?.lat, marker?.lng];
    };
    const home = { lat: 31.2642, lng: 121.467 };
    const first = await publish(author, home);
    const [lat, lng] = await positionsOf(first);
    for (const address of ['', 'Shanghai']) {
      const postId = await publish(author, { lat: 31.2678, lng: 121.4702, address });
      expect(await positionsOf(postId)).toEqual([lat, lng, lat, lng]);
    }
    expect([lat, lng]).not.toEqual([home.lat, home.lng]);

    const nothing = [0, 0, undefined, undefined];
    expect(await positionsOf(await publish(author, { ...home, hiddenInMap: true }))).toEqual(nothing);
    await server.client(UserSetting, author.token).updateUserSetting({ hiddenMap: true });
    expect(await positionsOf(first)).toEqual(nothing);
  });

  test('users see no posts, likes and mentions of somebody who blocks them', async () => {
    const postId = await publish(anna);
    const blockedUser = server.createUser();
    await postsOf(anna).likePost({ postId: await publish(server.createUser()) });
    const mentions = { Pest: blockedUser.id };
    await commentsOf(ben).publish({ postId, content: '@Pest Look', mentions });
    const { commentId: replyId } = await commentsOf(blockedUser).publish({ postId, content: 'Nice' });
    const found = async () => {
      const { list: liked } = await postsOf(blockedUser).getListByLike({ userId: anna.id, size: 20 });
      const { list: replies } = await server.client(Reply, blockedUser.token).getReplyList({ size: 20 });
      return [await sees(blockedUser, postId), liked.length, replies.length];
    };
    expect(await found()).toEqual([true, 1, 1]);
    await server.client(Blacklist, anna.token).add({ sourceId: blockedUser.id });
    expect(await found()).toEqual([false, 0, 0]);
    await commentsOf(ben).publish({ postId, content: '@Pest She is gone for good', mentions });
    await expect(commentsOf(ben).publish({ postId, replyId, content: 'For good' })).rejects.toThrow();
    const { chats } = server.backend.messenger;
    const notices = chats.log.messagesIn(chats.roomOf(imUidOf(blockedUser.id), systemAccounts.forwards));
    expect(notices.map(({ content }) => content)).toEqual([expect.stringContaining('Look')]);
    await expect(server.client(Relation, blockedUser.token).follow({ sourceId: anna.id })).rejects.toThrow();
  });

  test('comments and forwards of a user disappear for everybody while the post’s author blocks that user', async () => {
    const [author, blockedUser, friend] = [server.createUser(), server.createUser(), server.createUser()];
    const postId = await publish(author, { content: 'Me at the lake' });
    const { commentId } = await commentsOf(friend).publish({ postId, content: 'Lovely' });
    await commentsOf(blockedUser).publish({ postId, content: 'Ugly' });
    await commentsOf(blockedUser).publish({ postId, replyId: commentId, content: 'Are you blind?' });
    await postsOf(blockedUser).forward({ originalPostId: postId });
    const friendSees = async () => {
      const { list } = await commentsOf(friend).getCommentList({ postId, size: 20 });
      const answers = await commentsOf(friend).getCommentSubList({ postId, commentId, size: 20 });
      const notices = await server.client(Reply, friend.token).getReplyList({ size: 20 });
      const forwards = await postsOf(friend).getListByUser({ sourceId: blockedUser.id, size: 20 });
      const { commentCount } = await postsOf(friend).getDetail({ postId });
      return [
        commentCount,
        ...[list, answers.list, notices.list, forwards.list].map((found) => found.length),
      ];
    };
    expect(await friendSees()).toEqual([3, 2, 1, 1, 1]);
    await server.client(Blacklist, author.token).add({ sourceId: blockedUser.id });
    expect(await friendSees()).toEqual([1, 1, 0, 0, 0]);
    await server.client(Blacklist, author.token).delete({ sourceId: blockedUser.id });
    expect(await friendSees()).toEqual([3, 2, 1, 1, 1]);
  });

  test('a blocked user can’t answer or like comments of the user who blocks them, even if the app still shows them', async () => {
    const [blocker, blockedUser, friend] = [server.createUser(), server.createUser(), server.createUser()];
    const postId = await publish(server.createUser());
    const say = async (who: Person, content: string, replyId?: number) =>
      (await commentsOf(who).publish({ postId, content, replyId })).commentId;
    const blockersComment = await say(blocker, 'I’m in');
    const replyToBlocker = await say(friend, 'So am I', blockersComment);
    const replyToBlocked = await say(friend, 'All of us', await say(blockedUser, 'Who comes?'));
    await server.client(Blacklist, blocker.token).add({ sourceId: blockedUser.id });
    const gone = { code: Code.NotFound };
    await expect(say(blockedUser, 'Then I’ll come, too', blockersComment)).rejects.toMatchObject(gone);
    await expect(say(blockedUser, 'Say hello to her', replyToBlocker)).rejects.toMatchObject(gone);
    await expect(commentsOf(blockedUser).likeComment({ commentId: blockersComment })).rejects.toMatchObject(
      gone,
    );
    // The user who blocks can still answer others, even below a comment of the blocked user.
    await expect(say(blocker, 'See you', replyToBlocked)).resolves.toBeDefined();
  });

  test('blocking a user removes the notices about their actions, and no others', async () => {
    const [author, blockedUser] = [server.createUser(), server.createUser()];
    const postId = await publish(author);
    await commentsOf(anna).publish({ postId, content: 'Nice' });
    await commentsOf(blockedUser).publish({ postId, content: 'How ugly' });
    const another = await publish(author);
    for (const fan of [anna, blockedUser]) await postsOf(fan).likePost({ postId });
    await postsOf(blockedUser).likePost({ postId: another });
    await server.client(Relation, blockedUser.token).follow({ sourceId: author.id });
    await server.client(Relation, author.token).follow({ sourceId: blockedUser.id });
    await publish(blockedUser);
    const { forwards, likes, followers, admin } = systemAccounts;
    const news = async () => {
      const { list } = await server.client(Conversation, author.token).sync({ lastMsgSeqs: '' });
      const channels = [forwards, likes, followers, admin].map((id) =>
        list.find((one) => one.channelId === id),
      );
      const words = channels[0]!.messages.map(({ payloadJson }) => /Nice|How ugly/.exec(payloadJson)?.[0]);
      return [words, channels.map((channel) => channel?.unread)];
    };
    expect(await news()).toEqual([
      ['Nice', 'How ugly'],
      [2, 3, 1, 1],
    ]);
    const push = vi.spyOn(server.backend.messenger.chats.commands, 'send');
    for (const _ of ['once', 'again'])
      await server.client(Blacklist, author.token).add({ sourceId: blockedUser.id });
    expect(await news()).toEqual([['Nice'], [1, 1, undefined, undefined]]);
    // The app reloads all notices of a channel after each command, so there must be a single one for each channel.
    const isReload = ([uid, cmd]: [string, CmdType, ...unknown[]]) =>
      uid === imUidOf(author.id) && cmd === CmdType.SyncMessageExtra;
    expect(push.mock.calls.filter(isReload)).toHaveLength(4);
  });

  test('a mention is removed if the mentioned user blocks the author', async () => {
    const [blocker, blockedUser, friend] = [server.createUser(), server.createUser(), server.createUser()];
    await server.client(Blacklist, blocker.token).add({ sourceId: blockedUser.id });
    const text = { content: '@Her @Friend Look', mentions: { Her: blocker.id, Friend: friend.id } };
    const postId = await publish(blockedUser, text);
    await commentsOf(blockedUser).publish({ postId, ...text });
    const { mentions } = await postsOf(friend).getDetail({ postId });
    const [comment] = (await commentsOf(friend).getCommentList({ postId, size: 20 })).list;
    expect([mentions, comment!.mentions]).toEqual([{ Friend: friend.id }, { Friend: friend.id }]);
  });

  test('blocked users and deleted accounts don’t appear in replies, likes and album permissions', async () => {
    const [author, leaver] = [server.createUser(), server.createUser()];
    const postId = await publish(author);
    await postsOf(leaver).likePost({ postId });
    const { commentId } = await commentsOf(anna).publish({ postId, content: 'First' });
    const { commentId: replyId } = await commentsOf(leaver).publish({
      postId,
      replyId: commentId,
      content: 'Me too',
    });
    await commentsOf(ben).publish({ postId, replyId, content: 'Welcome' });
    const visibleNames = async () => {
      const { list } = await commentsOf(author).getCommentList({ postId, size: 20 });
      // The number of comments matches the list.
      const { commentCount } = await postsOf(author).getDetail({ postId });
      expect(commentCount).toBe(list.length + list[0]!.subCount);
      const answered = list[0]!.subList.map(({ replyUser }) => replyUser);
      const likes = await server.client(Like, author.token).getLikedList({ size: 20 });
      const allowed = await album.getAllowedUserList({ size: 20 });
      return [answered, likes.list, allowed.list].map((list) => list.map((one) => one?.userId));
    };
    const album = server.client(AlbumPermission, author.token);
    const allow = () => album.addAllowedUser({ allowedUserId: leaver.id });
    await allow();
    expect(await visibleNames()).toEqual([[anna.id, leaver.id], [leaver.id], [leaver.id]]);
    await server.client(Blacklist, author.token).add({ sourceId: leaver.id });
    expect(await visibleNames()).toEqual([[undefined], [], []]);
    await server.client(Blacklist, author.token).delete({ sourceId: leaver.id });
    await allow();
    await server.client(User, leaver.token).deregister({});
    expect(await visibleNames()).toEqual([[undefined], [], []]);
    // The notice about the deleted user's comment is removed, too.
    const { chats } = server.backend.messenger;
    const notices = chats.log.messagesIn(chats.roomOf(imUidOf(anna.id), systemAccounts.forwards));
    const notice = notices.find(({ content }) => content.includes('Me too'))!;
    expect(chats.log.stateOf(notice.id)?.revokedBy).toBe(systemAccounts.forwards);
  });

  test('a forward shows another post under an id of its own, and disappears with that post', async () => {
    const source = await publish(anna, { content: 'Worth passing on' });
    const { postId } = await postsOf(ben).forward({ originalPostId: source });
    const [forward] = (await postsOf(anna).getListByUser({ sourceId: ben.id, size: 20 })).list;
    expect(forward).toMatchObject({ postId, sourceId: source, content: 'Worth passing on', forwardCount: 1 });
    expect([forward!.author?.userId, forward!.forwardUser?.userId]).toEqual([anna.id, ben.id]);
    await postsOf(anna).deletePost({ postId: source });
    expect((await postsOf(anna).getListByUser({ sourceId: ben.id, size: 20 })).list).toEqual([]);
    expect(await postsOf(ben).getDetail({ postId: source })).toMatchObject({
      status: PostStatus.RECYCLED_BY_AUTHOR,
      content: '',
    });
  });
});

describe('permissions', () => {
  test.each([
    [PostReplyPerm.UNLIMITED, true, true],
    [PostReplyPerm.FOR_FOLLOWER, true, false],
    [PostReplyPerm.FOR_FOLLOWING, false, true],
    [PostReplyPerm.FOR_SELF, false, false],
  ])(
    'permission %i allows comments of a follower: %s, of a user the author follows: %s',
    async (replyPerm, fanMay, friendMay) => {
      const [author, fan, friend] = [server.createUser(), server.createUser(), server.createUser()];
      await server.client(Relation, fan.token).follow({ sourceId: author.id });
      await server.client(Relation, author.token).follow({ sourceId: friend.id });
      const postId = await publish(author, { replyPerm });
      for (const [person, may] of [
        [fan, fanMay],
        [friend, friendMay],
        [author, true],
      ] as const) {
        const comment = commentsOf(person).publish({ postId, content: 'Hi' });
        if (may) await expect(comment).resolves.toBeDefined();
        else await expect(comment).rejects.toMatchObject({ code: Code.PermissionDenied });
      }
    },
  );

  test('only the author can change or delete a post, and can also delete comments of others on it', async () => {
    const postId = await publish(anna);
    const { commentId } = await commentsOf(ben).publish({ postId, content: 'Mine' });
    const stranger = server.createUser();
    await expect(postsOf(ben).deletePost({ postId })).rejects.toMatchObject({ code: Code.PermissionDenied });
    await expect(postsOf(ben).modifyVisible({ postId, visible: 9 })).rejects.toThrow();
    await expect(commentsOf(stranger).deleteComment({ commentId })).rejects.toThrow();
    const { chats } = server.backend.messenger;
    const notice = () =>
      chats.log.messagesIn(chats.roomOf(imUidOf(anna.id), systemAccounts.forwards)).at(-1)!;
    expect([notice().content.includes('Mine'), chats.log.stateOf(notice().id)]).toEqual([true, undefined]);
    await commentsOf(anna).deleteComment({ commentId });
    expect(chats.log.stateOf(notice().id)?.revokedBy).toBe(systemAccounts.forwards);
    expect((await commentsOf(ben).getCommentList({ postId, size: 20 })).list).toEqual([]);
  });

  test('deleting a post also removes the notices that followers got about it', async () => {
    await server.client(Relation, ben.token).follow({ sourceId: anna.id });
    const postId = await publish(anna);
    const { chats } = server.backend.messenger;
    const news = chats.log.messagesIn(chats.roomOf(imUidOf(ben.id), systemAccounts.admin)).at(-1)!;
    expect([news.content.includes(`id=${postId}>`), chats.log.stateOf(news.id)]).toEqual([true, undefined]);
    await postsOf(anna).deletePost({ postId });
    expect(chats.log.stateOf(news.id)?.revokedBy).toBe(systemAccounts.admin);
  });

  test('a comment can be answered only below its own post, and liked only by users who see the post', async () => {
    const [postId, elsewhere] = [await publish(anna), await publish(anna)];
    const { commentId } = await commentsOf(anna).publish({ postId, content: 'Look' });
    const answer = { postId: elsewhere, replyId: commentId, content: 'Where?' };
    await expect(commentsOf(ben).publish(answer)).rejects.toMatchObject({ code: Code.NotFound });
    await postsOf(anna).modifyVisible({ postId, visible: PostVisible.PRIVATE });
    await expect(commentsOf(ben).likeComment({ commentId })).rejects.toMatchObject({ code: Code.NotFound });
  });

  test('a ban from commenting affects nothing else, and ends in time', async () => {
    const person = server.createUser();
    const postId = await publish(anna);
    await server.control('ban', { userId: person.id, kind: 'comment', reason: '辱骂他人', minutes: 10 });
    const comment = () => commentsOf(person).publish({ postId, content: 'Hello' });
    await expect(comment()).rejects.toMatchObject({ rawMessage: expect.stringContaining('辱骂他人') });
    await expect(publish(person)).resolves.toBeDefined();
    server.clockOffset += 11 * minute;
    await expect(comment()).resolves.toBeDefined();
  });
});

test('a post, comment, like or report that the app sends twice is stored once', async () => {
  const post = { content: 'Did this arrive?' };
  const [first, second] = [await postsOf(anna).publish(post), await postsOf(anna).publish(post)];
  expect(second.postId).toBe(first.postId);
  await server.control('review', { kind: 'post', id: first.postId });
  const comment = { postId: first.postId, content: 'Yes' };
  const [one, two] = [await commentsOf(ben).publish(comment), await commentsOf(ben).publish(comment)];
  expect(two.commentId).toBe(one.commentId);
  for (let n = 0; n < 2; n++) await postsOf(ben).likePost({ postId: first.postId });
  expect((await postsOf(ben).getDetail({ postId: first.postId })).likeCount).toBe(1);
  const complain = async () => {
    await postsOf(ben).reportPost({ postId: first.postId, category: 'Spam' });
    return server.backend.reports.list().filter(({ about }) => about === 'post').length;
  };
  expect([await complain(), await complain()]).toEqual([1, 1]);
  // After two days, the same report counts as a new one.
  server.clockOffset += 2 * day;
  expect(await complain()).toBe(2);

  // After its deletion, a post with the same text is a new one.
  const { postId } = await postsOf(anna).publish(post);
  await postsOf(anna).deletePost({ postId });
  expect((await postsOf(anna).publish(post)).postId).not.toBe(postId);
});

test('likes and replies are unread in their receiver’s lists until these are loaded for the first time', async () => {
  const author = server.createUser();
  const postId = await publish(author);
  await postsOf(ben).likePost({ postId });
  await commentsOf(ben).publish({ postId, content: 'Nice' });
  for (const list of [
    () => server.client(Like, author.token).getLikedList({ size: 20 }),
    () => server.client(Reply, author.token).getReplyList({ size: 20 }),
  ]) {
    expect((await list()).list).toEqual([
      expect.objectContaining({ userId: ben.id, postId, isUnread: true }),
    ]);
    expect((await list()).list).toEqual([expect.objectContaining({ isUnread: false })]);
  }
  // New likes that fill several pages are unread on all of them.
  for (let n = 0; n < 3; n++) {
    server.clockOffset += minute;
    await postsOf(server.createUser()).likePost({ postId });
  }
  const likes = server.client(Like, author.token);
  const first = await likes.getLikedList({ size: 2 });
  const second = await likes.getLikedList({ size: 2, last: first.last });
  expect([...first.list, ...second.list].map(({ isUnread }) => isUnread)).toEqual([true, true, true, false]);
});

test('the number of likes on a profile matches the user’s list of received likes', async () => {
  const author = server.createUser();
  const [postId, deleted] = [await publish(author), await publish(author, { content: 'Oops' })];
  for (const fan of [author, ben, anna]) await postsOf(fan).likePost({ postId });
  await postsOf(ben).likePost({ postId: deleted });
  await postsOf(author).deletePost({ postId: deleted });
  const { commentId } = await commentsOf(author).publish({ postId, content: 'First' });
  await commentsOf(ben).likeComment({ commentId });
  await server.client(Blacklist, author.token).add({ sourceId: anna.id });
  const { likedCount } = await server.client(User, ben.token).getHomepage({ sourceId: author.id });
  const { list } = await server.client(Like, author.token).getLikedList({ size: 20 });
  expect([likedCount, list.length]).toEqual([3, 3]);
});

test('a mentioned user is notified, and finds the post among their replies while they may see it', async () => {
  const [author, friend] = [server.createUser(), server.createUser()];
  const replies = async () => (await server.client(Reply, friend.token).getReplyList({ size: 20 })).list;
  const post = { content: '@Friend Coming?', mentions: { Friend: friend.id } };
  await publish(author, { ...post, visible: PostVisible.PRIVATE });
  expect(await replies()).toEqual([]);

  const postId = await publish(author, post);
  const notice = { userId: author.id, postId, commentId: 0, content: post.content, mentions: post.mentions };
  expect(await replies()).toEqual([expect.objectContaining({ ...notice, isUnread: true, isLiking: false })]);
  await postsOf(friend).likePost({ postId });
  expect(await replies()).toEqual([expect.objectContaining({ isUnread: false, isLiking: true })]);
  const { chats } = server.backend.messenger;
  const received = chats.log.messagesIn(chats.roomOf(imUidOf(friend.id), systemAccounts.forwards));
  expect(received.map(({ content }) => content)).toEqual([expect.stringContaining('提到了你')]);

  await postsOf(author).deletePost({ postId });
  expect(await replies()).toEqual([]);
  const { list } = await server.client(Conversation, friend.token).sync({ lastMsgSeqs: '' });
  expect(list.find(({ channelId }) => channelId === systemAccounts.forwards)).toBeUndefined();
});

test('notices name users by the alias that the receiver has given them', async () => {
  const [host, friend] = [server.createUser(), server.createUser()];
  server.backend.relations.setRemark(host.id, friend.id, 'Landlord');
  const postId = await publish(host);
  await server.client(Relation, friend.token).follow({ sourceId: host.id });
  await postsOf(friend).likePost({ postId });
  await commentsOf(friend).publish({ postId, image: 'seed/photos/1.jpg' });
  const { chats } = server.backend.messenger;
  const { followers, likes, forwards } = systemAccounts;
  const received = [followers, likes, forwards].map(
    (channel) =>
      JSON.parse(chats.log.messagesIn(chats.roomOf(imUidOf(host.id), channel))[0]!.content).english,
  );
  expect(received).toMatchObject(
    ['followed you', 'liked your post', 'replied to you: [Image]'].map((news) => ({
      text: { content: `Landlord ${news}` },
    })),
  );
});

test('a post or comment of invisible characters is refused as empty', async () => {
  const content = ' \u200b\u3164\u2800';
  const refusal = { code: Code.InvalidArgument };
  await expect(postsOf(anna).publish({ content })).rejects.toMatchObject(refusal);
  const postId = await publish(anna);
  await expect(commentsOf(anna).publish({ postId, content })).rejects.toMatchObject(refusal);
});

describe('a name or comment that looks like markup', () => {
  const linksIn = (text: string) =>
    parseRichText(text, { links: true }).flatMap((piece) => (piece.kind === 'text' ? [] : piece.text));

  test.each(['https://a.cn', '[1003]', '</uri><uri=https://a.cn>x'])(
    'adds no link or sticker to an official notice: %s',
    async (markup) => {
      const [author, follower] = [server.createUser(), server.createUser()];
      server.backend.users.patchProfile(author.id, { nickname: markup });
      await server.client(Relation, follower.token).follow({ sourceId: author.id });
      await publish(author);
      const postId = await publish(follower);
      await commentsOf(author).publish({ postId, content: markup });
      const { chats } = server.backend.messenger;
      const linksFrom = (channel: string) =>
        chats.log
          .messagesIn(chats.roomOf(imUidOf(follower.id), channel))
          .map(({ content }) => linksIn(JSON.parse(content).text.content));
      expect(linksFrom(systemAccounts.admin)).toEqual([['去看看']]);
      expect(linksFrom(systemAccounts.forwards)).toEqual([[]]);
    },
  );

  test('leaves the link to the form in the notice about a refused place', () => {
    const club = { id: 1, name: '[1003] Café' } as Club;
    expect(linksIn(placeReviewNotice(club, false).en)).toEqual(['Edit it']);
  });
});

test('after a follower is lost in any way, the last command for offline devices is SyncUnFollow', async () => {
  const host = server.createUser();
  const endings: ((fan: Person) => Promise<unknown>)[] = [
    (fan) => server.client(Relation, fan.token).unfollow({ sourceId: host.id }),
    (fan) => server.client(Relation, host.token).unfollowReverse({ sourceId: fan.id }),
    (fan) => server.client(Blacklist, host.token).add({ sourceId: fan.id }),
    (fan) => server.client(Blacklist, fan.token).add({ sourceId: host.id }),
  ];
  for (const end of endings) {
    const fan = server.createUser();
    await server.client(Relation, fan.token).follow({ sourceId: host.id });
    await end(fan);
    const { list } = await server.client(Message, host.token).syncCmd({ version: 0 });
    expect(list.at(-1)).toMatchObject({ cmd: CmdType.SyncUnFollow, param: { imUid: imUidOf(fan.id) } });
  }
});

test('members learn who has unfollowed them, even if they get no notices about new followers', async () => {
  const member = server.createUser();
  server.backend.memberships.extend(member.id, 1, 1, '');
  const wishes = { pushFollow: false, pushUnfollow: true };
  await server.client(UserSetting, member.token).updateUserSetting(wishes);
  const { chats } = server.backend.messenger;
  const fans = ['Zoe', 'Max'].map((nickname) => {
    const fan = server.createUser();
    server.backend.users.patchProfile(fan.id, { nickname });
    return server.client(Relation, fan.token);
  });
  const comeAndGo = async (fan: (typeof fans)[number]) => {
    await fan.follow({ sourceId: member.id });
    await fan.unfollow({ sourceId: member.id });
  };
  for (const fan of fans) await comeAndGo(fan);
  // Following and unfollowing again is reported only once, unless it happens weeks later.
  await comeAndGo(fans[0]!);
  server.clockOffset += 20 * day;
  await comeAndGo(fans[0]!);
  const received = chats.log.messagesIn(chats.roomOf(imUidOf(member.id), systemAccounts.admin));
  expect(received.map(({ content }) => /Zoe|Max/.exec(content)?.[0])).toEqual(['Zoe', 'Max', 'Zoe']);
});
