/*
 * Checks that `reconcileSync` lowers the unread count of an outdated reply to the messages after
 * the read position that the queue holds.
 */
import { expect, it } from 'vitest';
import { MutationQueue } from '@/app/sync/MutationQueue';
import { ANN, conversation } from '@/im/client/store/testRecords';
import { ChatMutations } from './ChatMutations';

it.each([
  ['all messages except the last two', { readSeq: 8, unreadCount: 2 }],
  ['all messages', { readSeq: 10, unreadCount: 0 }],
  ['even newer messages', { readSeq: 11, unreadCount: 0 }],
])(
  'an outdated sync reply makes no messages unread again if the user has read %s',
  (_, { readSeq, unreadCount }) => {
    const read = { channelType: 1, newestSeq: readSeq, reader: 'quon-1' };
    const mutations = new ChatMutations(
      new MutationQueue({ initialValue: [['read', ANN, read, undefined]], save() {} }),
    );
    const requestedAt = 1;
    const reply = conversation([9, 10], { unread: 5 });
    // The reply claims 5 unread up to message 10. Reading to 8 leaves min(5, 10 - 8) = 2; reading
    // to 11 gives max(0, -1) = 0.
    expect(mutations.reconcileSync(reply, requestedAt).unread).toBe(unreadCount);
  },
);
