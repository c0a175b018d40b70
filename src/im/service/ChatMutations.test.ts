import { expect, it } from 'vitest';
import { MutationQueue } from '@/app/sync/MutationQueue';
import { ANN, conversation } from '@/im/client/store/testRecords';
import { ChatMutations } from './ChatMutations';

it.each([
  { readSeq: 8, unreadCount: 2 },
  { readSeq: 10, unreadCount: 0 },
  { readSeq: 11, unreadCount: 0 },
])(
  'an outdated sync reply with messages up to 10 leaves $unreadCount unread if the user has read up to $readSeq',
  ({ readSeq, unreadCount }) => {
    const read = { channelType: 1, newestSeq: readSeq, reader: 'quon-1' };
    const mutations = new ChatMutations(
      new MutationQueue({ initialValue: [['read', ANN, read, undefined]], save() {} }),
    );
    const requestedAt = 1;
    const reply = conversation([9, 10], { unread: 5 });
    expect(mutations.reconcileSync(reply, requestedAt).unread).toBe(unreadCount);
  },
);
