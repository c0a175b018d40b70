import { create } from '@bufbuild/protobuf';
import { beforeEach, describe, expect, it } from 'vitest';
import { MessageExtraSchema } from '@/api/schema/gen/im/v1/im_pb';
import { encodeMessagePayload, TextContent } from '@/im/contents';
import { ANN, packet, range } from './testRecords';
import { chat, markFailed, openStore, page, seqs, store, write } from './testStore';

beforeEach(openStore);

describe('getHistoryPage', () => {
  const receive = (...numbers: number[]) => store.receive(numbers.map((seq) => packet(seq)));

  it('returns up to 20 messages before or after a position', () => {
    receive(...range(1, 50));
    expect(seqs(page().messages)).toEqual(range(31, 50));
    expect(seqs(page(31_000).messages)).toEqual(range(11, 30));
    expect(seqs(page(31_000, true).messages)).toEqual(range(12, 31));
    expect(seqs(page(31_000, false, 'newer').messages)).toEqual(range(32, 50));
    expect(page(31_000).missing).toBeUndefined();
  });

  const hide = (...numbers: number[]) => numbers.forEach((seq) => void store.deleteMessage(`no-${seq}`));
  it.each<[string, () => void, Parameters<typeof page>, [number, number] | undefined]>([
    ['the newest messages if nothing is stored', () => {}, [], [0, 0]],
    ['nothing if the chat has only three messages', () => receive(1, 2, 3), [], undefined],
    ['nothing before the first message', () => receive(1, 2), [1000], undefined],
    ['all older messages if the page is not full', () => receive(8, 9), [], [7, 0]],
    ['the messages in a gap', () => receive(...range(1, 30), ...range(36, 45)), [], [35, 30]],
    ['several gaps as one range', () => receive(...range(1, 30), 33, 36), [], [35, 30]],
    ['a gap next to the start of the page', () => receive(...range(1, 30)), [41_000], [40, 30]],
    ['the message at the start of the page', () => receive(...range(1, 30)), [31_000, true], [31, 30]],
    ['a gap and all older messages if the page is not full', () => receive(5, 8), [], [7, 0]],
    [
      'a gap before deleted messages',
      () => {
        receive(...range(1, 30), ...range(50, 80));
        hide(...range(50, 69));
      },
      [],
      [49, 30],
    ],
    [
      'a gap before a failed message that ends the page',
      () => {
        receive(1);
        markFailed(write('a'));
        receive(...range(100, 118));
      },
      [],
      [99, 1],
    ],
    [
      'nothing if messages are deleted',
      () => {
        receive(...range(1, 30));
        hide(15, 16, 29);
      },
      [],
      undefined,
    ],
    ['newer messages that may exist on the server', () => receive(1, 2, 3), [1000, false, 'newer'], [4, 0]],
    [
      'a gap between newer messages',
      () => receive(...range(1, 3), ...range(7, 30)),
      [2000, false, 'newer'],
      [4, 7],
    ],
  ])('reports as missing: %s', (_, arrange, request, expected) => {
    arrange();
    const { missing } = page(...request);
    expect(missing && [missing.start, missing.end]).toEqual(expected);
  });

  it('reports no gap if the page starts at a failed message, which has no number', () => {
    receive(...range(1, 30));
    const { message } = markFailed(write('a'))!;
    receive(31);
    const before = page(message.orderSeq);
    expect(seqs(before.messages)).toEqual(range(11, 30));
    expect(before.missing).toBeUndefined();
  });

  it('returns messages with recalls, reactions and quoted messages, but not those deleted for both users', () => {
    const reply = { rootMid: '', messageId: '1001', messageSeq: 1, fromUid: ANN, fromName: '' };
    const replyPayload = encodeMessagePayload({ ...TextContent.create({ text: 'why?' }), reply });
    store.receive([packet(1), packet(2, { payload: replyPayload }), packet(3)]);
    store.saveMessageExtras([{ messageId: '1001', readed: true }]);
    const [first] = store.saveMessageExtras([{ messageId: '1001', revoke: true }]).messages;
    expect(first!.extra).toMatchObject({ readed: true, revoke: true });
    const { conversations } = store.saveMessageExtras([{ messageId: '1003', isMutualDeleted: true }]);
    expect(conversations).toMatchObject([{ lastClientMsgNo: 'no-2' }]);
    const reaction = {
      ...chat,
      messageId: '1002',
      uid: ANN,
      emoji: '👍',
      name: '',
      isDeleted: false,
      seq: 1,
      createdAt: '',
    };
    store.saveReactions([reaction]);
    // An outdated reply, which the server wrote before the recall.
    store.saveExtraSync([create(MessageExtraSchema, { messageId: '1001', version: 1n })], chat);
    const { messages } = page();
    expect(messages.map((message) => message.extra.revoke)).toEqual([true, false]);
    expect(messages[1]).toMatchObject({ quoted: { extra: { revoke: true } }, reactions: [reaction] });
    expect(store.search('message 1')).toEqual([]);
  });
});
