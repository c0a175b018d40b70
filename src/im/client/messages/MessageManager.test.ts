/*
 * Runs the managers against a mocked server API and checks what they store, announce and return.
 * Packets go in through `onRecv` and server replies through the mocks of `im.api`; results come
 * back as event calls, history pages or unread counts. The tests share `im`, which is replaced
 * before each test, so mocks and listeners must be set on the current one. Most history tests rely
 * on `serve`, which imitates a server with numbered messages.
 */
import { create } from '@bufbuild/protobuf';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { systemAccounts } from '@/api/client/systemAccounts';
import { MessageExtraSchema } from '@/api/schema/gen/im/v1/im_pb';
import { CmdContent, TextContent } from '@/im/contents';
import { Random } from '../../../../backend/seed/random';
import { ImOptions } from '../ImOptions';
import type { MessageRange } from '../store/History';
import { type MessageRecord, orderSeqOf } from '../store/records';
import { ANN, conversation, liveMessage, range, syncedMessage } from '../store/testRecords';
import { MessageFlag } from '../wire/packets';
import type { CmdRecord } from './readCommand';
import { startManagers } from './testManagers';

const chat = { channelId: ANN, channelType: 1 };
let im: Awaited<ReturnType<typeof startManagers>>;

beforeEach(async () => {
  im = await startManagers();
});

/**
 * Reads through the history loader, so if messages are missing this also sends a request to the
 * mocked server.
 */
const stored = async () => (await im.messages.syncChannelMessages(chat)).messages;
const seqsOf = (page: { messages: readonly MessageRecord[] }) =>
  page.messages.map((message) => message.messageSeq);

describe('onRecv', () => {
  // Both listeners write to the same mock, so the expectation also fixes their order: first the
  // batch of messages, then the conversation with both of them counted as unread.
  it('notifies listeners once per batch of messages', async () => {
    const listener = vi.fn();
    im.events.newMessages.add('chat', (messages) => listener({ messages: seqsOf({ messages }) }));
    im.events.conversationsRefreshed.add('list', ([item]) => listener({ unread: item!.unreadCount }));
    await im.messages.onRecv([liveMessage(1), liveMessage(2)]);
    expect(listener.mock.calls).toEqual([[{ messages: [1, 2] }], [{ unread: 2 }]]);
  });

  // The two commands differ only in their sender, and just the one from the system account reaches
  // the listener. The ordinary message gives the database its first row, hence `newestRow: 1`. The
  // expected `param` also contains the channel, which is taken from the message and not from the
  // payload.
  it('ignores commands that don’t come from the server', async () => {
    const listener = vi.fn();
    im.events.command.add('test', listener);
    const payload = JSON.stringify({ type: CmdContent.type, cmd: 'NewVisitor', param: { id: 1 } });
    const command = { flags: MessageFlag.noPersist, payload, channelId: 'quon-5' };
    const forged = liveMessage(0, command);
    const fromServer = liveMessage(0, { ...command, fromUID: systemAccounts.admin });
    await im.messages.onRecv([liveMessage(1), forged, fromServer]);
    const param = { id: 1, channel_id: 'quon-5', channel_type: 1 };
    expect(listener.mock.calls).toEqual([[{ cmd: 'NewVisitor', param, newestRow: 1 }]]);
  });

  // The command arrives when messages 1 and 3 are stored, so its `newestRow` marks the chat as
  // read up to there. Message 4 comes after it and remains the only unread one, although the red
  // dot is updated last.
  it('counts a message as unread if it arrives after the chat was marked as read', async () => {
    const listener = vi.fn<(command: CmdRecord) => void>();
    im.events.command.add('sys_im', listener);
    const payload = JSON.stringify({ type: CmdContent.type, cmd: 'UnreadClear' });
    const markRead = liveMessage(0, { flags: MessageFlag.noPersist, payload, fromUID: systemAccounts.admin });
    await im.messages.onRecv([liveMessage(1), liveMessage(3), markRead, liveMessage(4)]);
    // Message 2 was written before message 3, but is stored later.
    await im.database.call('saveHistory', [syncedMessage(2)]);
    await im.conversations.updateRedDot(chat, listener.mock.calls[0]![0].newestRow);
    expect(await im.conversations.getConversation(chat)).toMatchObject({ lastMsgSeq: 4, unreadCount: 1 });
  });

  // `onRecv` must reject instead of resolving, because a resolved call would look as if the
  // packets had been stored.
  it('rejects messages while no database is open', async () => {
    await im.database.closeImDatabase();
    await expect(im.messages.onRecv([liveMessage(1)])).rejects.toThrow('IM database is not open');
  });
});

// Message 4 arrives live while 2 and 3 are still unknown. The sync key must stay at message 1,
// both after this arrival and after the failed sync; if it moved to 4, the server would never be
// asked for 2 and 3. The last sync returns 2, 3 and 4, but announces only 2 and 3, because 4 is
// already stored.
it('a sync announces missed messages, even if a newer message has already arrived', async () => {
  im.api.syncConversations.mockResolvedValueOnce([conversation([1])]);
  await im.conversations.syncConversations(() => {});
  await im.messages.onRecv([liveMessage(4)]);
  im.api.syncConversations.mockResolvedValueOnce(undefined);
  await expect(im.conversations.syncConversations(() => {})).rejects.toThrow('No answer');
  const announced = vi.fn();
  im.events.newMessages.add('test', (messages) => announced(seqsOf({ messages })));
  im.api.syncConversations.mockResolvedValueOnce([conversation([2, 3, 4], { unread: 3 })]);
  await im.conversations.syncConversations(() => {});
  expect(im.api.syncConversations.mock.calls).toEqual([[''], [`${ANN}:1:1`], [`${ANN}:1:1`]]);
  expect(announced.mock.calls).toEqual([[[2, 3]]]);
  expect(await im.conversations.getAllUnreadCount()).toBe(3);
});

describe('syncChannelMessages', () => {
  /** Lets the server return the messages 1 to `count`, some of them deleted. */
  function serve(count: number, deleted: number[] = []) {
    // `start` is inclusive, with 0 meaning the newest message, and `end` is exclusive. The newest
    // `limit` matches are returned, oldest first: of 50 messages, start 30, end 0 and limit 20
    // give 11 to 30. Deleted messages are sent too and count towards the limit, because the loader
    // takes a reply shorter than the limit as the end of the history.
    im.api.syncChannelMessages.mockImplementation(async ({ start, end, limit }: MessageRange) =>
      range(1, count)
        .filter((seq) => (start === 0 || seq <= start) && seq > end)
        .slice(-limit)
        .map((seq) => syncedMessage(seq, { isDeleted: deleted.includes(seq) })),
    );
  }

  it('returns a chat in pages of 20 messages, starting with the newest page', async () => {
    serve(50);
    const newest = await im.messages.syncChannelMessages(chat);
    // The given position is excluded, so starting at message 31 returns 11 to 30. The last page
    // has only 10 messages, and being shorter than 20 it reports that there are no more.
    const middle = await im.messages.syncChannelMessages(chat, { orderSeq: orderSeqOf(31) });
    const oldest = await im.messages.syncChannelMessages(chat, { orderSeq: orderSeqOf(11) });
    expect([newest, middle, oldest].map(seqsOf)).toEqual([range(31, 50), range(11, 30), range(1, 10)]);
    expect([newest, middle, oldest].map(({ hasMore }) => hasMore)).toEqual([true, true, false]);
  });

  it('doesn’t request a page from the server if the page is already stored', async () => {
    serve(50);
    const page = await im.messages.syncChannelMessages(chat);
    // Forgets the calls of the first load but keeps the replies, so a needless request would still
    // succeed and only the check of the calls would reveal it.
    im.api.syncChannelMessages.mockClear();
    expect(await im.messages.syncChannelMessages(chat)).toEqual(page);
    expect(im.api.syncChannelMessages).not.toHaveBeenCalled();
  });

  it('fills gaps in the stored messages with messages from the server', async () => {
    serve(300);
    // Leaves a gap from 31 to 299. If the loader overlooked it, the page would consist of 300 and
    // the stored messages 12 to 30, which also makes 20.
    await im.messages.onRecv([...range(1, 30), 300].map((seq) => liveMessage(seq)));
    expect(seqsOf(await im.messages.syncChannelMessages(chat))).toEqual(range(281, 300));
  });

  it('returns a full page of 20 messages even if some messages were deleted', async () => {
    // Only 15 messages are visible above the deleted ones, so the page has to reach past them for
    // the five from 20 to 24.
    serve(60, range(25, 45));
    const page = await im.messages.syncChannelMessages(chat);
    expect(seqsOf(page)).toEqual([...range(20, 24), ...range(46, 60)]);
    expect(page.hasMore).toBe(true);
  });

  /** Receives about half of the messages, in blocks of ten, and sends some messages in between. */
  async function receiveWithGaps(seqs: readonly number[], random: Random): Promise<void> {
    for (let first = 1; first <= 100; first += 10) {
      // The newest block is always received, and message 100 is never among the deleted ones, so
      // the gaps to fill all lie below a stored message.
      const isNewestBlock = first === 91;
      if (isNewestBlock || random.below(2) === 0) {
        const block = seqs.filter((seq) => seq >= first && seq < first + 10);
        await im.messages.onRecv(block.map((seq) => liveMessage(seq)));
      }
      if (random.below(3) === 0) await im.messages.sendMessage(TextContent.create({ text: 'hello' }), chat);
    }
  }

  /** Loads the whole chat page by page, from the newest to the oldest message. */
  async function readAllPages(): Promise<number[]> {
    const seqs: number[] = [];
    let orderSeq = 0;
    for (;;) {
      const page = await im.messages.syncChannelMessages(chat, { orderSeq });
      seqs.unshift(...seqsOf(page));
      if (!page.hasMore) return seqs;
      // The next page starts just before the oldest message of this one, so a skipped or repeated
      // message at a page boundary shows up in the result. A page with `hasMore` but no messages
      // would throw here.
      orderSeq = page.messages[0]!.orderSeq;
    }
  }

  it('returns each message exactly once, whichever messages are already stored', async () => {
    for (let seed = 1; seed <= 40; seed++) {
      // Deletions, received blocks and sent messages all draw from this one generator, so an
      // additional draw changes everything after it. The seed in the failure message identifies
      // the run to repeat.
      const random = new Random(seed);
      const deleted = range(1, 99).filter(() => random.below(3) === 0);
      const visible = range(1, 100).filter((seq) => !deleted.includes(seq));
      im = await startManagers();
      // Must follow `startManagers`, because the reply is set on the API mock of the current `im`.
      serve(100, deleted);
      await receiveWithGaps(visible, random);
      // Keeps only messages numbered by the server, since those sent in `receiveWithGaps` aren't
      // part of `visible`.
      const received = (await readAllPages()).filter((seq) => seq > 0);
      expect(received, `seed ${seed}`).toEqual(visible);
    }
  });

  it('returns no messages if the user clears the chat during the request', async () => {
    await im.messages.onRecv([liveMessage(30)]);
    let reply = () => {};
    im.api.syncChannelMessages.mockImplementationOnce(
      () => new Promise((resolve) => (reply = () => resolve(range(10, 29).map((seq) => syncedMessage(seq))))),
    );
    const request = im.messages.syncChannelMessages(chat);
    // The request starts only after the stored page has been read. Calling `reply` earlier would
    // run the empty placeholder, and the request would never finish.
    await vi.waitFor(() => expect(im.api.syncChannelMessages).toHaveBeenCalled());
    // Answers the repeated request: clearing the chat makes the loader discard the late reply with
    // 10 to 29 and ask again.
    im.api.syncChannelMessages.mockResolvedValue([]);
    await im.messages.clearChannelMessages(chat, 30);
    reply();
    expect(seqsOf(await request)).toEqual([]);
    expect(await stored()).toEqual([]);
  });

  // Both cases end as a failed fetch: the first has no reply, and in the second saving throws. The
  // gap therefore remains, and `hasMore` is true although the page has only two messages.
  it.each([
    ['the server can’t be reached', undefined],
    ['the server’s reply can’t be stored', [null as never]],
  ])('returns the stored messages if %s', async (_, reply) => {
    await im.messages.onRecv([liveMessage(8), liveMessage(9)]);
    im.api.syncChannelMessages.mockResolvedValue(reply);
    const page = await im.messages.syncChannelMessages(chat);
    expect(seqsOf(page)).toEqual([8, 9]);
    expect(page.hasMore).toBe(true);
  });

  it('leaves out a message that the user deletes during a request that fails', async () => {
    await im.messages.onRecv([liveMessage(8), liveMessage(9)]);
    // Deletes message 8 after the stored page was read but before the request fails. Only reading
    // the page again after the failure leaves it out.
    im.api.syncChannelMessages.mockImplementationOnce(async () => {
      await im.messages.deleteWithClientMsgNo(liveMessage(8).clientMsgNo);
      return undefined;
    });
    const page = await im.messages.syncChannelMessages(chat);
    expect(seqsOf(page)).toEqual([9]);
    expect(page.hasMore).toBe(true);
  });

  it('stops after five requests if the server never returns the missing messages', async () => {
    // Each reply is a full one, so it doesn't count as the end of the history, yet 91 to 99 stay
    // missing below message 100. Without the limit on requests, the loader would repeat this
    // forever.
    im.api.syncChannelMessages.mockImplementation(async () => range(71, 90).map((seq) => syncedMessage(seq)));
    await im.messages.onRecv([liveMessage(60), liveMessage(100)]);
    expect((await im.messages.syncChannelMessages(chat)).hasMore).toBe(true);
    expect(im.api.syncChannelMessages).toHaveBeenCalledTimes(5);
  });
});

const extra = create(MessageExtraSchema, { messageId: 'id-30', version: 9n });

it.each([
  ['messages', 'syncChannelMessages', [syncedMessage(30)]],
  ['changes to messages', 'syncMessageExtras', [extra]],
] as const)('late %s of the previous account aren’t stored for the next one', async (_, sync, reply) => {
  // Switches accounts while the request is running, so the reply arrives when another database is
  // open. Both methods remember the database from before the request and drop the reply if it has
  // changed.
  im.api[sync].mockImplementationOnce(async () => {
    im.account.options = new ImOptions('quon-7', 'token');
    await im.database.openImDatabase();
    return reply as never;
  });
  await im.messages[sync](chat);
  expect(await stored()).toEqual([]);
  // If the late change had been stored, this would be its version, 9.
  expect(await im.database.call('getMaxExtraVersion', chat)).toBe(0);
});
