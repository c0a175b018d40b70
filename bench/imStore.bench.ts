/*
 * Checks that the time to open a chat hardly depends on how many messages it holds. A store in
 * memory is filled with many tiny chats, a small one and a very large one, through the same call
 * that receives live messages. Then the first page of the small and the large chat is read in
 * turn, along with the unread count and the list of chats. The limit applies to the ratio of the
 * two medians.
 */
import { memoryStores } from '@/im/client/store/memoryStores';
import { liveMessage, ME, range } from '@/im/client/store/testRecords';
import type { Measurement } from '../scripts/bench';
import { median } from './median';

const SMALL = 100;
const LARGE = 100_000;
const CONVERSATIONS = 500;
const BATCH = 1000;
const ROUNDS = 300;

export const name = `Opening a chat with ${LARGE} stored messages, compared with one with ${SMALL}`;

export async function measure(): Promise<Measurement[]> {
  const { store } = await memoryStores()(ME, 0);
  const receive = async (fromUID: string, count: number) => {
    // Stores the messages in batches of 1000. For 100 messages there is one batch, from 1 to 100;
    // for 100,000 there are 100, and the last starts at 99,001.
    for (let first = 1; first <= count; first += BATCH) {
      const numbers = range(first, Math.min(count, first + BATCH - 1));
      // The sender is part of the message number, because each chat counts from 1 and the numbers
      // would otherwise repeat between chats.
      const packets = numbers.map((seq) => liveMessage(seq, { fromUID, clientMsgNo: `${fromUID}-${seq}` }));
      await store.call('receive', packets);
    }
  };
  const time = async (work: () => Promise<unknown>) => {
    const start = performance.now();
    await work();
    return performance.now() - start;
  };
  // Returns a function and doesn't start the query, so that `time` can start its clock first.
  const open = (channelId: string) => () =>
    store.call('getHistoryPage', {
      channelId,
      channelType: 1,
      orderSeq: 0,
      isInclusive: false,
      direction: 'older',
    });

  // These chats of one message each give the unread count and the list something to work through.
  for (const number of range(1, CONVERSATIONS)) await receive(`other-${number}`, 1);
  await receive('small', SMALL);
  await receive('large', LARGE);

  const times = {
    small: [] as number[],
    large: [] as number[],
    list: [] as number[],
    unread: [] as number[],
  };
  // Alternates between the chats, so that other load on the machine affects both.
  for (let round = 0; round < ROUNDS; round++) {
    times.small.push(await time(open('small')));
    times.large.push(await time(open('large')));
    times.unread.push(await time(() => store.call('getUnreadCount')));
    // The list is read in every tenth round, which gives 30 times out of 300 rounds.
    if (round % 10 === 0) times.list.push(await time(() => store.call('getConversations')));
  }
  const small = median(times.small);
  const large = median(times.large);
  return [
    { what: `first page of ${SMALL}, median`, value: small, unit: 'ms' },
    { what: `first page of ${LARGE}, median`, value: large, unit: 'ms' },
    { what: 'the large chat, relative to the small one', value: large / small, unit: 'x', limit: 1.5 },
    {
      what: `sum of the unread messages of ${CONVERSATIONS + 2} chats`,
      value: median(times.unread),
      unit: 'ms',
    },
    { what: `list of ${CONVERSATIONS + 2} chats`, value: median(times.list), unit: 'ms' },
  ];
}
