/*
 * Tests how `People` combines local changes, server replies and cached data when they arrive in
 * different orders. `start` connects the store to a fake server whose answers the test gives by
 * hand, so the state can be checked while a request is pending and again after its success or
 * refusal. Timestamps decide between a reply and a local change: a reply to an earlier request
 * must not undo a later change. Some tests add a `PostStore` or a MobX `autorun`, to check that a
 * change also reaches posts and observers.
 */
import { Code, ConnectError } from '@connectrpc/connect';
import { autorun } from 'mobx';
import { describe, expect, it, vi } from 'vitest';
import { fakeApi } from '@/api/client/fakeApi';
import { makePostPublicInfo } from '@/api/client/feedRecords';
import { PostReplyPerm } from '@/api/schema/gen/feed/v1/feed_pb';
import { User as ImUser } from '@/api/schema/gen/im/v1/im_pb';
import { Blacklist, Relation } from '@/api/schema/gen/sns/v1/sns_pb';
import { FROM_CACHE, nextTimestamp } from '@/app/sync/logicalClock';
import { MutationQueue } from '@/app/sync/MutationQueue';
import type { StoredMutation } from '@/app/sync/PendingChanges';
import { PostStore } from '@/feed/store/PostStore';
import { canComment } from '@/feed/store/permissions';
import { People } from './People';

/** A person who follows the user. Every test starts with this person in the store. */
const fan = { userId: 3, imUid: 'quon-3', nickname: '南风' };

/** Requests to follow or block stay pending until the test calls `accept` or `refuse`. */
function start() {
  // The pending requests, oldest first. Each entry is the function that answers one request.
  const answers: ((isAccepted: boolean) => void)[] = [];
  const handleRequest = async () => {
    const isAccepted = await new Promise<boolean>((resolve) => answers.push(resolve));
    if (!isAccepted) throw new ConnectError('不行', Code.FailedPrecondition);
    return {};
  };
  const answerNext = async (isAccepted: boolean) => {
    // A request reaches the fake server some time after the call that sends it. Without waiting,
    // `shift` could find an empty array and return undefined.
    await vi.waitFor(() => expect(answers).not.toEqual([]));
    answers.shift()!(isAccepted);
  };
  const { session } = fakeApi((router) => {
    // All routes share one handler, so `accept` and `refuse` answer the oldest request of any
    // kind. Tests with several requests must answer them in the order in which they are sent.
    router.service(Relation, { follow: handleRequest, unfollow: handleRequest });
    // The app sends two requests to block a person.
    router.service(Blacklist, { add: handleRequest });
    router.service(ImUser, { addBlacklist: handleRequest });
  });
  const people = new People(session);
  people.merge({ ...fan, isFollower: true });
  return { people, session, accept: () => answerNext(true), refuse: () => answerNext(false) };
}

async function loadPostOfFan(people: People, replyPerm?: PostReplyPerm) {
  // Shares the `people` of the test, so changes to the author also affect the post.
  const posts = new PostStore(people);
  const postId = 10;
  const post = makePostPublicInfo({ postId, author: fan, replyPerm });
  // `load` takes the promise of a reply, so the post needs no route on the fake server.
  await posts.load(Promise.resolve({ list: [post] }));
  return { posts, postId };
}

describe('a follow', () => {
  it('appears on all pages at once, and is undone if the server refuses the request', async () => {
    const { people, refuse } = start();
    const { posts, postId } = await loadPostOfFan(people, PostReplyPerm.FOR_FOLLOWER);
    const shown: { isFollowing: boolean; isCommentAllowed: boolean }[] = [];
    // `autorun` runs once immediately, which records the initial state as `shown[0]`, and again
    // after each change of a value it has read.
    const stop = autorun(() => {
      const { isFollowing } = people.getByImUid(fan.imUid);
      const isCommentAllowed = canComment(posts.post(postId)!, people.get(fan.userId));
      shown.push({ isFollowing, isCommentAllowed });
    });
    const before = shown[0]!;
    expect(before).toEqual({ isFollowing: false, isCommentAllowed: false });

    const following = people.follow(fan.userId);
    // Checked without any `await` in between, so the change must be visible before the server
    // answers. The single new entry shows that both values change together, with no state in
    // between where only one of them is true.
    expect(shown).toEqual([before, { isFollowing: true, isCommentAllowed: true }]);

    await refuse();
    // A refused follow resolves to false, so callers don't need to catch an error.
    expect(await following).toBe(false);
    expect(shown.at(-1)).toEqual(before);
    stop();
  });

  it('is restored if the request to unfollow fails', async () => {
    const { people, accept, refuse } = start();
    const following = people.follow(fan.userId);
    await accept();
    // Starts without waiting for `following`, so the unfollow can begin before the follow has
    // completely finished.
    const unfollowing = people.unfollow(fan.userId);
    await refuse();
    await Promise.all([following, unfollowing]);
    // The failed unfollow goes back to the value that the server has accepted, which is true, and
    // not to the false from before the follow.
    expect(people.get(fan.userId).isFollowing).toBe(true);
  });

  it('isn’t undone by the response to an earlier request', async () => {
    const { people, accept } = start();
    let sendReply = () => {};
    const request = new Promise<{ userId: number; isFollowing: boolean }[]>((resolve) => {
      // The `Promise` constructor runs its callback immediately, so `sendReply` is already
      // replaced when the next statement runs.
      sendReply = () => resolve([{ userId: fan.userId, isFollowing: false }]);
    });
    // Has to come before `follow`, so that the reply counts as older than the follow although it
    // arrives later.
    const merging = people.mergeReply(request, (list) => list);
    const following = people.follow(fan.userId);
    await accept();
    await following;
    sendReply();
    await merging;
    expect(people.get(fan.userId).isFollowing).toBe(true);
  });
});

describe('a block', () => {
  it('makes both users unfollow each other', async () => {
    const { people, accept } = start();
    // Sets up the follow without a request, so both answers below belong to the block.
    people.patch({ userId: fan.userId, isFollowing: true });
    const blocking = people.block(fan.userId);
    // Blocking a person takes two requests.
    await accept();
    await accept();
    expect(await blocking).toBe(true);
    // Looks the person up by IM uid although the block used the user id, as both must lead to the
    // same state. `isFollower` was true from `start`.
    expect(people.getByImUid(fan.imUid)).toMatchObject({
      isBlocking: true,
      isFollowing: false,
      isFollower: false,
    });
  });

  it('stops hiding the blocked user’s posts if the server refuses the block', async () => {
    const { people, accept, refuse } = start();
    const { posts, postId } = await loadPostOfFan(people);
    const blocking = people.block(fan.userId);
    // The post disappears before the server has answered either request.
    expect(posts.isRemovedFromLists(postId)).toBe(true);
    // Blocking a person takes two requests.
    await accept();
    // The first request has succeeded, but a refusal of the second one is enough to undo the whole
    // block.
    await refuse();
    expect(await blocking).toBe(false);
    expect(people.get(fan.userId).isBlocking).toBe(false);
    expect(posts.isRemovedFromLists(postId)).toBe(false);
  });

  it('still applies after a restart, even before the server has confirmed the block', async () => {
    const { session, refuse } = start();
    const value = { isBlocking: true, imUid: fan.imUid };
    const confirmedValue = { isBlocking: false };
    // The last two elements are the value that the user has chosen and the value to return to if
    // the server refuses it.
    const storedBlock: StoredMutation = ['block', fan.userId, value, confirmedValue];
    // Stands for a queue read from the phone's storage. `save` does nothing because the test
    // doesn't read the queue back.
    const mutationQueue = new MutationQueue({ initialValue: [storedBlock], save() {} });
    const people = new People(session, mutationQueue);
    const flushing = mutationQueue.flush();
    // The block comes only from the queue, as no request has been answered and nothing else has
    // marked the fan as blocked.
    expect(people.isHidden(fan.userId)).toBe(true);
    // A reply that doesn't know of the pending block yet. Its nickname is accepted, but its
    // `isBlocking` must not replace the user's choice.
    people.merge({ userId: fan.userId, nickname: fan.nickname, isBlocking: false });
    expect(people.getByImUid(fan.imUid)).toMatchObject({ nickname: fan.nickname, isBlocking: true });

    await refuse();
    await flushing;
    // The refusal brings back `confirmedValue`, so the fan is visible again.
    expect(people.isHidden(fan.userId)).toBe(false);
  });
});

describe('People.merge', () => {
  it('merges two records of the same person when a response contains both of the person’s ids', () => {
    const { people } = start();
    // Records name their fields differently: `uid` and `remark` here end up as the IM uid and
    // `alias`. This person is known only by IM uid so far, and the next record only by user id.
    people.merge({ uid: 'quon-5', remark: '小五' });
    people.merge({ userId: 5, nickname: '五', isFollowing: true });
    people.merge({ userId: 5, imUid: 'quon-5' });
    // `toBe` compares identity, so both ids must lead to the same object and not just to equal
    // ones.
    expect(people.getByImUid('quon-5')).toBe(people.get(5));
    expect(people.get(5)).toMatchObject({ nickname: '五', alias: '小五', isFollowing: true });
  });

  it('keeps a changed alias when a later response contains both of the person’s ids', () => {
    const { people } = start();
    people.merge({ uid: 'quon-5', remark: '小五' });
    people.merge({ userId: 5, imUid: 'quon-5' });
    people.patch({ userId: 5, alias: '老五' });
    // The two records are already joined at this point. Joining them again must not bring back the
    // alias from the first record.
    people.merge({ userId: 5, imUid: 'quon-5', nickname: '五' });
    expect(people.get(5).alias).toBe('老五');
  });

  it('uses a cached response only to fill in missing fields', () => {
    const { people } = start();
    // Values that describe a momentary state. The store has none of them for the fan yet, but they
    // still must not be taken from the cache, unlike `intro`, because they may have changed since.
    const outdated = { isBlocking: true, isInvalid: true, isActive: true, onlineTime: '在线' };
    people.merge({ userId: fan.userId, nickname: '北风', intro: '你好', ...outdated }, FROM_CACHE);
    // `nickname` was known and stays, `intro` was missing and is filled in. `isInvalid` and
    // `isActive` appear in the store as `isDeleted` and `isOnline`.
    expect(people.get(fan.userId)).toMatchObject({
      nickname: fan.nickname,
      intro: '你好',
      isBlocking: false,
      isDeleted: false,
      isOnline: false,
      onlineTime: '',
    });
  });

  it('notifies observers of a person only when that person changes', () => {
    const { people } = start();
    let renderCount = 0;
    const stop = autorun(() => {
      // Reads no field of the person, so the function runs again only if `get` itself reports a
      // change.
      people.get(fan.userId);
      renderCount++;
    });
    people.merge({ userId: 4, nickname: '北风' });
    people.merge({ userId: fan.userId, nickname: fan.nickname });
    // Neither another person's record nor a record with the same nickname has caused a second run.
    expect(renderCount).toBe(1);
    people.merge({ userId: fan.userId, nickname: '东风' });
    expect(renderCount).toBe(2);
    stop();
  });
});

it('a user who has just unfollowed isn’t shown as a follower again by an older response', () => {
  const { people } = start();
  // Taken before `setFollower`, so the record merged below counts as the reply to a request from
  // before the unfollow.
  const requestedAt = nextTimestamp();
  people.setFollower(fan.imUid, false);
  people.merge({ ...fan, isFollower: true }, requestedAt);
  expect(people.get(fan.userId).isFollower).toBe(false);
});

describe('a member who hides their membership', () => {
  it('shows no membership level, but still counts as a member', () => {
    const { people } = start();
    people.merge({ userId: fan.userId, vipLevel: 2, showVip: false });
    // `vipLevel` is what others may see, so level 2 becomes 0. Code that needs to know whether
    // somebody is a member has to use `isMember`.
    expect(people.get(fan.userId)).toMatchObject({ vipLevel: 0, isMember: true });
  });
});

describe('the online status of a person', () => {
  it.each([
    ['在线', true],
    ['Online', true],
    ['12分钟前', false],
    ['', false],
  ])('is read from the server’s text %j (online: %s)', (onlineTime, isOnline) => {
    const { people } = start();
    // First sets the opposite status, so the expected result can only come from the text. For
    // '在线', the person starts offline and must come online.
    people.merge({ userId: fan.userId, isActive: !isOnline });
    people.merge({ userId: fan.userId, onlineTime });
    expect(people.get(fan.userId)).toMatchObject({ isOnline, onlineTime });
  });

  it('stays the same when a response contains no online status', () => {
    const { people } = start();
    people.merge({ userId: fan.userId, onlineTime: '在线' });
    // This record has no `onlineTime` and no `isActive`. Missing fields mean that nothing is
    // known, not that the person is offline.
    people.merge({ userId: fan.userId, nickname: '东风' });
    expect(people.get(fan.userId)).toMatchObject({ isOnline: true, onlineTime: '在线' });
  });

  it('no longer says “12 minutes ago” when the person comes online', () => {
    const { people } = start();
    people.merge({ userId: fan.userId, onlineTime: '12分钟前' });
    // Contains only the flag and no new text. The old text would contradict the flag, so it has to
    // be cleared along with the change.
    people.merge({ userId: fan.userId, isActive: true });
    expect(people.get(fan.userId)).toMatchObject({ isOnline: true, onlineTime: '' });
  });
});
