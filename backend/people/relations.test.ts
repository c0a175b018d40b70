import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { Relation } from '@/api/schema/gen/sns/v1/sns_pb';
import { User } from '@/api/schema/gen/user/v1/user_pb';
import { imUidOf } from '../accounts/users';
import { TestBackend, type TestUser } from '../testBackend';

let server: TestBackend;
let anna: TestUser;
let ben: TestUser;
beforeEach(async () => {
  server = await TestBackend.start();
  anna = server.createUser();
  ben = server.createUser();
});
afterEach(() => server.end());

async function usersFollowedByAnna() {
  const { list } = await server.client(Relation, anna.token).getFollowing({ last: 0, size: 9 });
  return list;
}

describe('a banned user', () => {
  beforeEach(async () => {
    await server.control('ban', { userId: ben.id, kind: 'account', minutes: 1 });
  });

  async function idsMentionableByAnna(): Promise<number[]> {
    const { users } = await server.client(Relation, anna.token).getMentionList({});
    return users.map(({ userId }) => userId);
  }

  test('can still be followed', async () => {
    await server.client(Relation, anna.token).follow({ sourceId: ben.id });
    expect(await usersFollowedByAnna()).toEqual([
      expect.objectContaining({ userId: ben.id, isInvalid: false }),
    ]);
  });

  test('can still be sent messages', async () => {
    await server.control('say', { from: anna.id, to: ben.id, text: 'See you soon' });
    expect(server.chatOf(ben.id, imUidOf(anna.id))).toHaveLength(1);
  });

  test('can’t be mentioned until the ban ends', async () => {
    await server.client(Relation, anna.token).follow({ sourceId: ben.id });
    expect(await idsMentionableByAnna()).toEqual([]);
    await server.control('unban', { userId: ben.id, kind: 'account' });
    expect(await idsMentionableByAnna()).toEqual([ben.id]);
  });
});

test('a deleted user is marked as invalid in the lists of followed users', async () => {
  await server.client(Relation, anna.token).follow({ sourceId: ben.id });
  await server.client(User, ben.token).deregister({});
  expect(await usersFollowedByAnna()).toEqual([expect.objectContaining({ userId: ben.id, isInvalid: true })]);
});
