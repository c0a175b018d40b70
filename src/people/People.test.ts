import { Code, ConnectError } from '@connectrpc/connect';
import { autorun } from 'mobx';
import { expect, it, vi } from 'vitest';
import { fakeApi } from '@/api/client/fakeApi';
import { makePostPublicInfo } from '@/api/client/feedRecords';
import { PostReplyPerm } from '@/api/schema/gen/feed/v1/feed_pb';
import { User as ImUser } from '@/api/schema/gen/im/v1/im_pb';
import { Blacklist, Relation } from '@/api/schema/gen/sns/v1/sns_pb';
import { FROM_CACHE } from '@/app/sync/logicalClock';
import { MutationQueue } from '@/app/sync/MutationQueue';
import { PostStore } from '@/feed/store/PostStore';
import { checkCommentPermission } from '@/feed/store/permissions';
import { People } from './People';

/** Follows and blocks stay pending until the test calls `accept` or `refuse`. */
function start() {
  const answers: ((isAccepted: boolean) => void)[] = [];
  const answer = async () => {
    if (await new Promise<boolean>((resolve) => answers.push(resolve))) return {};
    throw new ConnectError('不行', Code.FailedPrecondition);
  };
  const { session } = fakeApi((router) => {
    router.service(Relation, { follow: answer, unfollow: answer });
    router.service(Blacklist, { add: answer });
    router.service(ImUser, { addBlacklist: answer });
  });
  const people = new People(session);
  people.merge({ userId: 3, imUid: 'quon-3', nickname: '南风', isFollower: true });
  const accept = async (isAccepted = true) => {
    await vi.waitFor(() => expect(answers).not.toEqual([]));
    answers.shift()!(isAccepted);
  };
  return { people, session, accept, refuse: () => accept(false) };
}

it('shows a follow in chats and comment permissions at once, and rolls it back if the server refuses', async () => {
  const { people, refuse } = start();
  const posts = new PostStore(people);
  const author = { userId: 3, nickname: '南风' };
  const post = makePostPublicInfo({ postId: 10, author, replyPerm: PostReplyPerm.FOR_FOLLOWER });
  await posts.load(Promise.resolve({ list: [post] }));
  const seen: unknown[] = [];
  const stop = autorun(() =>
    seen.push([
      people.getByImUid('quon-3').isFollowing,
      checkCommentPermission(posts.post(10)!, people.get(3)) === 'ok',
    ]),
  );
  const following = people.follow(3);
  expect(seen).toEqual([
    [false, false],
    [true, true],
  ]);
  await refuse();
  expect(await following).toBe(false);
  expect(seen.at(-1)).toEqual([false, false]);
  stop();
});

it('keeps a follow if the server accepts it but refuses the unfollow after it', async () => {
  const { people, accept, refuse } = start();
  const following = people.follow(3);
  await accept();
  const unfollowing = people.unfollow(3);
  await refuse();
  await Promise.all([following, unfollowing]);
  expect(people.get(3).isFollowing).toBe(true);
});

it('keeps a follow when the response to an older request arrives', async () => {
  const { people, accept } = start();
  let reply = (_list: { userId: number; isFollowing: boolean }[]) => {};
  const request = new Promise<{ userId: number; isFollowing: boolean }[]>((resolve) => {
    reply = resolve;
  });
  const late = people.mergeReply(request, (list) => list);
  const following = people.follow(3);
  await accept();
  await following;
  reply([{ userId: 3, isFollowing: false }]);
  await late;
  expect(people.get(3).isFollowing).toBe(true);
});

it('ends following in both directions by a block, and rolls the block back if one of its two requests fails', async () => {
  const { people, accept, refuse } = start();
  const posts = new PostStore(people);
  const post = makePostPublicInfo({ postId: 10, author: { userId: 3, nickname: '南风' } });
  await posts.load(Promise.resolve({ list: [post] }));
  const failing = people.block(3);
  expect(posts.isRemovedFromLists(10)).toBe(true);
  await accept();
  await refuse();
  expect([await failing, people.get(3).isBlocking, posts.isRemovedFromLists(10)]).toEqual([
    false,
    false,
    false,
  ]);
  const blocking = people.block(3);
  await accept();
  await accept();
  await blocking;
  expect(people.getByImUid('quon-3')).toMatchObject({
    isBlocking: true,
    isFollowing: false,
    isFollower: false,
  });
});

it('applies a block that is pending since an earlier run until the server refuses it', async () => {
  const { session, refuse } = start();
  const mutationQueue = new MutationQueue({
    initialValue: [['block', 3, { isBlocking: true, imUid: 'quon-3' }, { isBlocking: false }]],
    save() {},
  });
  const people = new People(session, mutationQueue);
  const flushing = mutationQueue.flush();
  expect(people.isHidden(3)).toBe(true);
  people.merge({ userId: 3, nickname: '南风', isBlocking: false });
  expect(people.getByImUid('quon-3')).toMatchObject({ nickname: '南风', isBlocking: true });
  await refuse();
  await flushing;
  expect(people.isHidden(3)).toBe(false);
});

it('merges a person’s records under the IM uid and the user id once a reply contains both ids', () => {
  const { people } = start();
  people.merge({ uid: 'quon-5', remark: '小五' });
  people.merge({ userId: 5, nickname: '五', isFollowing: true });
  people.merge({ userId: 5, imUid: 'quon-5' });
  expect(people.getByImUid('quon-5')).toBe(people.get(5));
  expect(people.get(5)).toMatchObject({ nickname: '五', alias: '小五', isFollowing: true });
});

it('fills only missing fields of a person from a cached reply, and ignores its blocks and online status', () => {
  const { people } = start();
  const cached = { userId: 3, nickname: '北风', intro: '你好' };
  people.merge(
    { ...cached, isBlocking: true, isInvalid: true, isActive: true, onlineTime: '在线' },
    FROM_CACHE,
  );
  expect(people.get(3)).toMatchObject({
    nickname: '南风',
    intro: '你好',
    isBlocking: false,
    isDeleted: false,
    isOnline: false,
    onlineTime: '',
  });
});

it('hides the level of members who hide their membership, but still knows that they are members', () => {
  const { people } = start();
  people.merge({ userId: 3, vipLevel: 2, showVip: false });
  expect(people.get(3)).toMatchObject({ vipLevel: 0, isMember: true });
});

it('never shows a person as online together with the time when they left', () => {
  const { people } = start();
  const presence = () => [people.get(3).isOnline, people.get(3).onlineTime];
  people.merge({ userId: 3, isActive: true });
  people.merge({ userId: 3, onlineTime: '在线' });
  expect(presence()).toEqual([true, '在线']);
  people.merge({ userId: 3, nickname: '南风' });
  people.merge({ userId: 3, onlineTime: '在线' });
  expect(presence()).toEqual([true, '在线']);
  people.merge({ userId: 3, onlineTime: 'Online' });
  expect(presence()).toEqual([true, 'Online']);
  people.merge({ userId: 3, onlineTime: '12分钟前' });
  expect(presence()).toEqual([false, '12分钟前']);
  people.merge({ userId: 3, onlineTime: '在线' });
  expect(presence()).toEqual([true, '在线']);
  people.merge({ userId: 3, onlineTime: '' });
  expect(presence()).toEqual([false, '']);
  people.merge({ userId: 3, isActive: true });
  expect(presence()).toEqual([true, '']);
});

it('notifies observers of a person only when that person changes', () => {
  const { people } = start();
  let renderCount = 0;
  const stop = autorun(() => {
    people.get(3);
    renderCount++;
  });
  people.merge({ userId: 4, nickname: '北风' });
  people.merge({ userId: 3, nickname: '南风' });
  expect(renderCount).toBe(1);
  stop();
});
