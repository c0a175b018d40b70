/*
 * Seeds a complete backend, and then compares two views of the same activities for each demo
 * account: the entries marked as unread in the lists, and the notices in the matching system
 * channel.
 */
import { expect, onTestFinished, test } from 'vitest';
import { systemAccounts } from '@/api/client/systemAccounts';
import { Like, Relation, Reply } from '@/api/schema/gen/sns/v1/sns_pb';
import { isDeleted } from '../people/userStatus';
import { TestBackend } from '../testBackend';
import { seed } from '.';
import { demoAccounts } from './demoAccounts';

test('the unread counts of the demo accounts’ notices match the lists that the notices open', async () => {
  const server = await TestBackend.start();
  onTestFinished(() => server.end());
  await seed(server.backend);
  const { users, sessions } = server.backend;
  // The seeding must be finished by now, because the lookup by phone assumes that the account
  // exists.
  for (const { phone } of demoAccounts) {
    const { id } = users.withPhone(phone)!;
    const token = sessions.start(id);
    const { list: fans } = await server.client(Relation, token).getNewFollower({ size: 20 });
    const { list: likes } = await server.client(Like, token).getLikedList({ size: 20 });
    const { list: replies } = await server.client(Reply, token).getReplyList({ size: 20 });
    // The app leaves out deleted accounts.
    const shownFans = fans.filter(({ userId }) => !isDeleted(users.getExisting(userId)));
    const lists = [
      [systemAccounts.followers, shownFans],
      [systemAccounts.likes, likes],
      [systemAccounts.replies, replies],
    ] as const;
    // Compares numbers, not contents: five unread likes need exactly five notices in the likes
    // channel. Followers are counted without deleted accounts, which `seedNotices` skips as well.
    for (const [channel, list] of lists) {
      const unread = list.filter(({ isUnread }) => isUnread);
      expect(server.noticesTo(id, channel)).toHaveLength(unread.length);
    }
  }
});
