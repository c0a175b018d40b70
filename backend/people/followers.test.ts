/*
 * Checks what a user learns when a follower is lost: a sync command for their devices and, for a
 * paying member with the setting on, a notice with the former follower's name. Both groups start
 * from a new server with `followed` and `fan`, who don't follow each other until a test makes
 * them.
 */
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { systemAccounts } from '@/api/client/systemAccounts';
import { CmdType, Message } from '@/api/schema/gen/im/v1/im_pb';
import { Relation } from '@/api/schema/gen/sns/v1/sns_pb';
import { UserSetting } from '@/api/schema/gen/user/v1/user_pb';
import { imUidOf } from '../accounts/users';
import { DAY } from '../clock';
import { TestPosts } from '../posts/testPosts';
import type { TestUser } from '../testBackend';

let server: TestPosts;
let followed: TestUser;
let fan: TestUser;
beforeEach(async () => {
  server = await TestPosts.start();
  followed = server.createUser();
  fan = createUser('Fan');
});
afterEach(() => server.end());

function createUser(nickname: string): TestUser {
  const user = server.createUser();
  server.backend.users.patchProfile(user.id, { nickname });
  return user;
}

const unfollow = (user: TestUser) => server.client(Relation, user.token).unfollow({ sourceId: followed.id });

describe('the loss of a follower', () => {
  // The actions are functions because the table is built before `beforeEach` assigns the server
  // and the users.
  test.each<[string, () => Promise<unknown>]>([
    ['the follower unfollows', () => unfollow(fan)],
    [
      'the user removes the follower',
      () => server.client(Relation, followed.token).unfollowReverse({ sourceId: fan.id }),
    ],
    ['the user blocks the follower', () => server.block(followed, fan)],
    ['the follower blocks the user', () => server.block(fan, followed)],
  ])('is reported to the user’s devices if %s', async (_, loseFollower) => {
    await server.follow(fan, followed);
    await loseFollower();
    const { list } = await server.client(Message, followed.token).syncCmd({ version: 0 });
    // Takes the last command, because the follow itself has already sent a `SyncFollow`. When the
    // user does the blocking, `block` finds no follow in the first direction and sends this
    // command for the second.
    expect(list.at(-1)).toMatchObject({ cmd: CmdType.SyncUnFollow, param: { imUid: imUidOf(fan.id) } });
  });
});

describe('a paying member’s notice about a lost follower', () => {
  beforeEach(async () => {
    // One month also covers the test that moves the clock 20 days ahead.
    server.backend.memberships.extend(followed.id, { months: 1, level: 1, product: 'gift' });
    // Notices about unfollowing don't depend on those about following.
    const settings = { pushFollow: false, pushUnfollow: true };
    await server.client(UserSetting, followed.token).updateUserSetting(settings);
  });

  const followAndUnfollow = async (user: TestUser) => {
    await server.follow(user, followed);
    await unfollow(user);
  };
  const notices = () => server.noticesTo(followed.id, systemAccounts.admin);

  test('contains the former follower’s name', async () => {
    await followAndUnfollow(fan);
    await followAndUnfollow(createUser('Zoe'));
    // The names show that a second follower gets a notice of their own on the same day.
    expect(notices()).toEqual([expect.stringContaining('Fan'), expect.stringContaining('Zoe')]);
  });

  test('isn’t repeated if the same follower leaves again on the same day', async () => {
    await followAndUnfollow(fan);
    await followAndUnfollow(fan);
    expect(notices()).toHaveLength(1);
    // Moves to another day, on which the same follower counts again: the total rises from 1 to 2.
    server.clockOffset += 20 * DAY;
    await followAndUnfollow(fan);
    expect(notices()).toHaveLength(2);
  });
});
