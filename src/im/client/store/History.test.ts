/*
 * Checks which messages a page of a chat contains and which range it reports as missing, with
 * `openStore` run before each test. The cases fill the store by sequence number and then read it
 * through `page`. The number ties a record's ids together: message 1 has the `messageId` `id-1`
 * and the `clientMsgNo` `message-1`. The later tests save extras and reactions, then check that
 * pages and searches reflect them.
 */
import { create } from '@bufbuild/protobuf';
import { beforeEach, describe, expect, it } from 'vitest';
import { MessageExtraSchema } from '@/api/schema/gen/im/v1/im_pb';
import { encodeMessagePayload, TextContent } from '@/im/contents';
import { orderSeqOf } from './records';
import { ANN, liveMessage, range } from './testRecords';
import { chat, markFailed, openStore, page, receiveFromAnn, seqs, store, write } from './testStore';

beforeEach(openStore);

describe('getHistoryPage', () => {
  it('returns the newest 20 messages by default', () => {
    receiveFromAnn(...range(1, 50));
    expect(page()).toMatchObject({ missing: undefined });
    expect(seqs(page().messages)).toEqual(range(31, 50));
  });

  // The cases compare with `<`, `<=` and `>`. Message 31 is stored, so including it shifts the
  // window by one, from 11–30 to 12–31. After 31 there are just 19 messages, so the last page is
  // short. Both directions return the oldest message first.
  it.each<[string, Parameters<typeof page>[0], number[]]>([
    ['before a position', {}, range(11, 30)],
    ['up to and including a position', { isInclusive: true }, range(12, 31)],
    ['after a position', { direction: 'newer' }, range(32, 50)],
  ])('returns at most 20 messages %s', (_, from, expected) => {
    receiveFromAnn(...range(1, 50));
    expect(seqs(page({ orderSeq: orderSeqOf(31), ...from }).messages)).toEqual(expected);
  });

  const hide = (...numbers: number[]) => {
    for (const seq of numbers) store.deleteMessage(`message-${seq}`);
  };

  // Without `from`, the case reads the page of the newest messages.
  interface MissingCase {
    arrange(): void;
    from?: Parameters<typeof page>[0];
    /** The range's start and end. Undefined if the page is complete. */
    missing?: { start: number; end: number };
  }
  // `start` is the first message to load and `end` is the first one not to load, counted in the
  // reading direction. For older messages, 35 and 30 therefore mean 35 down to 31.
  it.each<[string, MissingCase]>([
    ['the newest messages if nothing is stored', { arrange() {}, missing: { start: 0, end: 0 } }],
    ['nothing if the chat has only three messages', { arrange: () => receiveFromAnn(1, 2, 3) }],
    [
      'nothing before the first message',
      { arrange: () => receiveFromAnn(1, 2), from: { orderSeq: orderSeqOf(1) } },
    ],
    [
      'all older messages if the page isn’t full',
      { arrange: () => receiveFromAnn(8, 9), missing: { start: 7, end: 0 } },
    ],
    [
      'the messages in a gap',
      { arrange: () => receiveFromAnn(...range(1, 30), ...range(36, 45)), missing: { start: 35, end: 30 } },
    ],
    [
      'several gaps as one range',
      { arrange: () => receiveFromAnn(...range(1, 30), 33, 36), missing: { start: 35, end: 30 } },
    ],
    [
      'a gap next to the start of the page',
      {
        // The page holds 11–30 and is full, so the gap shows only when its newest message is
        // compared with the requested position: 40 down to 31 are missing.
        arrange: () => receiveFromAnn(...range(1, 30)),
        from: { orderSeq: orderSeqOf(41) },
        missing: { start: 40, end: 30 },
      },
    ],
    [
      'the message at the start of the page',
      {
        // Position 31 is included but not stored, so the range consists of that one message.
        arrange: () => receiveFromAnn(...range(1, 30)),
        from: { orderSeq: orderSeqOf(31), isInclusive: true },
        missing: { start: 31, end: 30 },
      },
    ],
    [
      'a gap and all older messages if the page isn’t full',
      { arrange: () => receiveFromAnn(5, 8), missing: { start: 7, end: 0 } },
    ],
    [
      'a gap before deleted messages',
      {
        // Of 50–80, the 11 messages 70–80 stay visible, and 22–30 fill the page. The deleted
        // messages 50–69 still count as present, so the gap starts at 49 and not at 69.
        arrange() {
          receiveFromAnn(...range(1, 30), ...range(50, 80));
          hide(...range(50, 69));
        },
        missing: { start: 49, end: 30 },
      },
    ],
    [
      'a gap before a failed message that ends the page',
      {
        // The 19 messages 100–118 and the failed one make a full page, which leaves out message 1.
        // The failed message has no sequence number to compare with, so the end of the gap must
        // come from message 1 beyond it.
        arrange() {
          receiveFromAnn(1);
          markFailed(write('failed'));
          receiveFromAnn(...range(100, 118));
        },
        missing: { start: 99, end: 1 },
      },
    ],
    [
      'nothing for deleted messages',
      {
        // The full page is 30, 28–17 and 14–8. The jumps in its numbers come from deletions, so
        // there is nothing to load.
        arrange() {
          receiveFromAnn(...range(1, 30));
          hide(15, 16, 29);
        },
      },
    ],
    [
      'newer messages that may exist on the server',
      {
        // Message 1 marks the end of the older messages, but the phone can't tell which message is
        // the server's newest. A short page of newer messages therefore asks for everything from 4
        // on.
        arrange: () => receiveFromAnn(1, 2, 3),
        from: { orderSeq: orderSeqOf(1), direction: 'newer' },
        missing: { start: 4, end: 0 },
      },
    ],
    [
      'a gap between newer messages',
      {
        // The full page is 3 and 7–25. Here the range runs upwards: 4, 5 and 6.
        arrange: () => receiveFromAnn(...range(1, 3), ...range(7, 30)),
        from: { orderSeq: orderSeqOf(2), direction: 'newer' },
        missing: { start: 4, end: 7 },
      },
    ],
  ])('reports what to load from the server: %s', (_, { arrange, from, missing }) => {
    arrange();
    const reported = page(from).missing;
    // Compares the bounds without the channel, direction and limit, and keeps undefined for a
    // complete page.
    expect(reported && { start: reported.start, end: reported.end }).toEqual(missing);
  });

  it('reports no missing messages next to a message that failed to send', () => {
    receiveFromAnn(...range(1, 30));
    // The failed message is placed between 30 and 31. A page that starts at its position must
    // treat 30 and 31 as neighbours, although the position belongs to no sequence number.
    const { message } = markFailed(write('failed'))!;
    receiveFromAnn(31);
    const before = page({ orderSeq: message.orderSeq });
    expect(seqs(before.messages)).toEqual(range(11, 30));
    expect(before.missing).toBeUndefined();
  });

  // The extra also changes the chat list: the deleted message was the last one, so the preview
  // goes back to message 1.
  it('leaves out messages that were deleted for both users', () => {
    receiveFromAnn(1, 2);
    const { conversations } = store.saveMessageExtras([{ messageId: 'id-2', isMutualDeleted: true }]);
    expect(seqs(page().messages)).toEqual([1]);
    expect(conversations).toMatchObject([{ lastClientMsgNo: 'message-1' }]);
  });

  it('returns messages with their reactions', () => {
    receiveFromAnn(1);
    const reaction = {
      ...chat,
      messageId: 'id-1',
      uid: ANN,
      emoji: '👍',
      name: '',
      isDeleted: false,
      seq: 1,
      createdAt: '',
    };
    store.saveReactions([reaction]);
    expect(page().messages).toMatchObject([{ reactions: [reaction] }]);
  });

  // The recall arrives after the reply has been stored, so the quote's state must come from the
  // quoted message. The reply itself isn't recalled.
  it('marks the quote in a reply as recalled if the quoted message was recalled', () => {
    const reply = { rootMid: '', messageId: 'id-1', messageSeq: 1, fromUid: ANN, fromName: '' };
    const payload = encodeMessagePayload({ ...TextContent.create({ text: 'why?' }), reply });
    store.receive([liveMessage(1), liveMessage(2, { payload })]);
    store.saveMessageExtras([{ messageId: 'id-1', revoke: true }]);
    expect(page().messages).toMatchObject([
      { extra: { revoke: true } },
      { extra: { revoke: false }, quoted: { extra: { revoke: true } } },
    ]);
  });
});

describe('a recalled message', () => {
  const recall = () => store.saveMessageExtras([{ messageId: 'id-1', revoke: true }]);
  const stored = () => page().messages[0]!.extra;

  beforeEach(() => {
    receiveFromAnn(1);
  });

  // The second extra doesn't mention `readed`, so saving it must keep the stored value instead of
  // resetting it.
  it('stays marked as read', () => {
    store.saveMessageExtras([{ messageId: 'id-1', readed: true }]);
    recall();
    expect(stored()).toMatchObject({ readed: true, revoke: true });
  });

  it('stays recalled if the server sends an outdated response', () => {
    recall();
    // This response has a version but sets no `revoke`. A missing recall in a sync must not undo
    // one that is already stored.
    store.saveExtraSync([create(MessageExtraSchema, { messageId: 'id-1', version: 1n })], chat);
    expect(stored().revoke).toBe(true);
  });

  // The query is the text of message 1, so it would match if the message weren't recalled.
  it('isn’t found by a search', () => {
    recall();
    expect(store.search('message 1')).toEqual([]);
  });
});
