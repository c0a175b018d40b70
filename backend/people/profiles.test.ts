/*
 * Tests the hourly limits on reading other users' data and the ban on profile changes. All tests
 * share one server, so each creates its own users to start with unused limits.
 */
import { Code } from '@connectrpc/connect';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { User } from '@/api/schema/gen/user/v1/user_pb';
import { TestBackend } from '../testBackend';

let server: TestBackend;
beforeAll(async () => {
  server = await TestBackend.start();
});
afterAll(() => server.end());

const tooMany = '浏览太频繁';

test('a user can load at most 500 profiles of other users an hour', async () => {
  const reader = server.createUser();
  const other = server.createUser();
  const { getHomepage, shareUser } = server.client(User, reader.token);
  // Loads the same profile 500 times, so repeated views count too. The next request fails, also
  // through `shareUser`, while the reader's own profile still loads.
  await Promise.all(Array.from({ length: 500 }, () => getHomepage({ sourceId: other.id })));
  await expect(getHomepage({ sourceId: other.id })).rejects.toThrow(tooMany);
  await expect(shareUser({ sourceId: other.id })).rejects.toThrow(tooMany);
  await expect(getHomepage({ sourceId: reader.id })).resolves.toBeDefined();
});

test('a user can look up the names of at most 10,000 users an hour', async () => {
  const { getMetaByImUids } = server.client(User, server.createUser().token);
  const imUids = Array.from({ length: 1000 }, (_, index) => `quon-${index}`);
  // Ten calls with 1,000 ids each reach 10,000: the limit counts ids, not calls.
  await Promise.all(Array.from({ length: 10 }, () => getMetaByImUids({ imUids })));
  await expect(getMetaByImUids({ imUids })).rejects.toThrow(tooMany);
});

test.each(['initProfile', 'updateInfo'] as const)(
  'a user who is banned from changing their profile can’t change it with %s',
  async (method) => {
    const { id, token } = server.createUser();
    server.backend.bans.set(id, 'profile', { reason: 'Spam' });
    // Both values are valid, so only the ban can cause the error.
    const change = server.client(User, token)[method]({ nickname: 'Anna', birthday: '1990-01-01' });
    await expect(change).rejects.toMatchObject({ code: Code.PermissionDenied });
  },
);
