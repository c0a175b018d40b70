import { beforeEach, describe, expect, it } from 'vitest';
import { encodeMessagePayload, ImageContent, TextContent } from '@/im/contents';
import { MessageFlag } from '../wire/packets';
import { MessageStatus } from './records';
import { ANN, conversation, info, ME, packet, range, text } from './testRecords';
import {
  acknowledge,
  chat,
  clientMsgNos,
  db,
  markFailed,
  openStore,
  page,
  seqs,
  store,
  unread,
  write,
} from './testStore';

beforeEach(openStore);

describe('received messages', () => {
  it('are stored in the chat with their sender, and increase its unread count if they have the unread flag', () => {
    const arrivals = store.receive([packet(1), packet(2), packet(3, { flags: 0 })]);
    expect(seqs(arrivals.messages)).toEqual([1, 2, 3]);
    expect(arrivals.conversations).toMatchObject([
      { ...chat, unreadCount: 2, lastMsgSeq: 3, lastMessage: { body: { text: 'message 3' } } },
    ]);
    expect(store.getMessage('no-1')).toEqual(arrivals.messages[0]);
  });

  it('are stored and counted once, even if they arrive twice and also in syncs', () => {
    store.receive([packet(1), packet(2)]);
    const again = store.receive([packet(2), packet(2), packet(3)]);
    expect(seqs(again.messages)).toEqual([3]);
    expect(unread()).toBe(3);
    expect(seqs(store.saveConversationSync([conversation([2, 3, 4], { unread: 4 })]).messages)).toEqual([4]);
    store.saveHistory(range(1, 4).map((seq) => info(seq)));
    expect(db.all('SELECT count(*) FROM message')).toEqual([[4]]);
    expect(unread()).toBe(4);
  });

  it('are hidden if their list of visible users does not include this user', () => {
    const hidden = (uids: unknown) => JSON.stringify({ ...JSON.parse(text('psst')), visibles: uids });
    const packets = [hidden(['other']), hidden([]), hidden([ME]), hidden('none')].map((payload, index) =>
      packet(index + 1, { payload }),
    );
    expect(seqs(store.receive(packets).messages)).toEqual([3, 4]);
    expect(unread()).toBe(2);
    store.saveHistory([info(1, { payloadJson: hidden(['other']) })]);
    expect(seqs(page().messages)).toEqual([3, 4]);
    expect(store.search('psst')).toMatchObject([{ searchableWord: '' }]);
  });

  it('are stored even if their payload is invalid', () => {
    const deep = `{"type":11,"x":${'['.repeat(50_000)}"\\u006c"${']'.repeat(50_000)}}`;
    const payloads = ['', 'no json', '[1]', '{"type":"x"}', deep, '{"type":16,"location":7}'];
    const { messages } = store.receive(payloads.map((payload, index) => packet(index + 1, { payload })));
    expect(messages.map((message) => message.type)).toEqual([97, 97, 97, 97, 97, 16]);
    expect(db.all('SELECT count(*) FROM message')).toEqual([[6]]);
  });

  it('lose local file paths that the sender has written into the payload', () => {
    const image = ImageContent.create({ url: 'u', localPath: '/etc/passwd' });
    const escaped = encodeMessagePayload(image).replace('localPath', '\\u006cocalPath');
    const { messages } = store.receive([packet(1, { payload: escaped })]);
    expect(messages[0]!.body).toMatchObject({ url: 'u', localPath: '' });
    expect(store.getMessage('no-1')!.content).not.toContain('passwd');
  });

  it('are returned but not stored if they are commands or have the no-persist flag', () => {
    const command = JSON.stringify({ type: 99, cmd: 'Block', param: {} });
    const flags = MessageFlag.noPersist;
    const arrivals = store.receive([packet(0, { flags, payload: command }), packet(0, { flags })]);
    expect(arrivals.commands).toMatchObject([{ message: { body: { cmd: 'Block' } } }]);
    expect(arrivals.messages).toHaveLength(1);
    expect(db.all('SELECT count(*) FROM message')).toEqual([[0]]);
  });

  it('include the sender’s name and avatar in a group if the phone knows the sender', () => {
    store.saveChannels([{ ...chat, channelName: 'Ann', avatar: 'a.png' }]);
    const inGroup = { channelId: 'g1', channelType: 2 };
    const { messages } = store.receive([packet(1, inGroup), packet(2, { ...inGroup, fromUID: 'quon-9' })]);
    expect(messages.map((message) => message.member)).toEqual([
      { memberUid: ANN, memberName: 'Ann', memberAvatar: 'a.png' },
      undefined,
    ]);
    store.receive([packet(3, { ...inGroup, flags: 0 })]);
    expect(store.getConversation(inGroup)).toMatchObject({ lastMsgSeq: 3, unreadCount: 2 });
  });
});

describe('own messages', () => {
  it('stay at the end of the chat until the server has accepted them', () => {
    store.receive([packet(7)]);
    const [first] = [write('a'), write('b')];
    const { conversations } = store.receive([packet(8)]);
    expect(conversations).toMatchObject([{ lastClientMsgNo: 'b', lastMsgSeq: 8, unreadCount: 2 }]);
    acknowledge(first!, 9);
    store.receive([packet(10)]);
    expect(clientMsgNos(page().messages)).toEqual(['no-7', 'no-8', 'a', 'no-10', 'b']);
  });

  it('that failed keep their position, and move to the end of the chat when they are sent again', () => {
    const message = write('a');
    store.receive([packet(1)]);
    expect(markFailed(message)?.conversation?.lastClientMsgNo).toBe('a');
    expect(store.receive([packet(2)]).conversations).toMatchObject([{ lastClientMsgNo: 'no-2' }]);
    expect(clientMsgNos(page().messages)).toEqual(['no-1', 'a', 'no-2']);
    store.startResend('a', 1_800_000_200);
    expect(clientMsgNos(page().messages)).toEqual(['no-1', 'no-2', 'a']);
  });

  it('that are still unsent after a restart are returned, except old ones, which fail, and deleted ones', () => {
    const messages = ['a', 'b', 'c', 'd'].map((name) => write(name));
    acknowledge(messages[0]!, 1);
    store.deleteMessage('b');
    const { timestamp } = messages[2]!;
    expect(clientMsgNos(store.failUnsent(timestamp))).toEqual(['c', 'd']);
    expect(store.failUnsent(timestamp + 1)).toEqual([]);
    expect(page().messages.map(({ status }) => status)).toEqual([1, 2, 2]);
  });

  it('that are unsent get their positions back when they are added to a new database', () => {
    acknowledge(write('sent'), 1);
    markFailed(write('failed'));
    store.receive([packet(2)]);
    write('waiting');
    const unsent = store.getUnsentChats();
    openStore();
    for (const _ of [1, 2]) store.addUnsentChats(unsent);
    store.saveConversationSync([conversation([1, 2], { unread: 1 })]);
    expect(clientMsgNos(page().messages)).toEqual(['no-1', 'failed', 'no-2', 'waiting']);
    store.failUnsent(Infinity);
    // The sync of the next connection contains no new messages.
    store.saveConversationSync([conversation([], { unread: 1, lastMsgSeq: 2, lastClientMsgNo: 'no-2' })]);
    expect(store.getConversation(chat)).toMatchObject({ lastClientMsgNo: 'waiting', unreadCount: 1 });
  });

  it('that were refused because of a block can be sent again after the block has ended', () => {
    const refusal = { ...write('refused'), status: MessageStatus.refusedByReceiver };
    store.saveSendResult(refusal);
    expect(clientMsgNos(store.getUnsentChats().messages)).toEqual(['refused']);
    expect(store.reopenRefused(chat)).toMatchObject({
      messages: [{ status: MessageStatus.failed }],
      conversations: [{ lastClientMsgNo: 'refused' }],
    });
    expect(store.reopenRefused(chat).messages).toEqual([]);
  });

  it('all have different positions, even if 1000 of them are unsent', () => {
    store.receive([packet(1)]);
    for (const number of range(1, 1000)) write(`${number}`);
    store.receive([packet(2)]);
    const positions = db.all('SELECT order_seq FROM message').flat();
    expect(new Set(positions).size).toBe(1002);
  });

  it('stay the last message of their conversation if an older message arrives after their ack', () => {
    const message = write('a');
    acknowledge(message, 2);
    expect(store.receive([packet(1)]).conversations).toMatchObject([
      { lastClientMsgNo: 'a', lastMsgSeq: 2, unreadCount: 1 },
    ]);
  });

  it('stay sent if a failure is reported after the ack', () => {
    const message = write('a');
    acknowledge(message, 1);
    expect(markFailed(message)).toBeUndefined();
    expect(store.startResend('a', 1_800_000_200)?.message.status).toBe(MessageStatus.sent);
  });

  it('that failed are marked as sent if a sync contains them', () => {
    const message = write('a');
    markFailed(message);
    const own = info(5, { fromUid: ME, clientMsgNo: 'a', payloadJson: message.content });
    const { accepted, messages } = store.saveConversationSync([
      conversation([], { messages: [own], lastMsgSeq: 5 }),
    ]);
    expect(accepted).toMatchObject([{ clientMsgNo: 'a', messageSeq: 5, status: MessageStatus.sent }]);
    expect(messages).toEqual([]);
    expect(page().messages).toMatchObject([
      { clientSeq: message.clientSeq, messageId: '1005', orderSeq: 5000 },
    ]);
  });

  it('are stored next to a message of another user with the same clientMsgNo', () => {
    const { clientSeq } = write('a');
    for (const _ of [1, 2]) store.receive([packet(3, { clientMsgNo: 'a' })]);
    const fromEve = info(3, { clientMsgNo: 'a', fromUid: 'eve', channelId: 'eve' });
    const { conversations } = store.saveConversationSync([
      conversation([], { channelId: 'eve', messages: [fromEve] }),
    ]);
    expect(conversations).toMatchObject([{ lastMessage: { fromUid: 'eve' } }]);
    expect(page().messages).toMatchObject([
      { fromUid: ANN, messageSeq: 3 },
      { fromUid: ME, clientSeq, body: { text: 'a' }, status: MessageStatus.sending },
    ]);
    expect(unread()).toBe(1);
  });
});

it('a conversation shows the previous message after its last one is deleted', () => {
  store.receive([packet(1), packet(2)]);
  expect(store.deleteMessage('no-1')).toEqual({ isDeleted: true, conversation: undefined });
  expect(store.deleteMessage('no-1')).toEqual({ isDeleted: false });
  store.receive([packet(3)]);
  expect(store.deleteMessage('no-3').conversation).toMatchObject({ lastClientMsgNo: 'no-2', unreadCount: 3 });
  store.deleteMessage('no-2');
  expect(store.getConversation(chat)?.lastMessage).toBeUndefined();
});

it('getUnreadCount leaves out muted, deleted and excluded conversations', () => {
  store.receive([packet(1), packet(2, { fromUID: 'b' }), packet(3, { fromUID: 'c' })]);
  store.saveChannels([{ channelId: 'b', channelType: 1, mute: true }]);
  expect(store.getUnreadCount()).toBe(2);
  expect(store.getUnreadCount([chat])).toBe(1);
  store.deleteConversation({ channelId: 'c', channelType: 1 });
  expect(store.getUnreadCount()).toBe(1);
  expect(store.clearUnread(chat)).toMatchObject({ unreadCount: 0 });
  expect(store.clearUnread(chat)).toBeUndefined();
  expect(store.getConversations().map((item) => item.channelId)).toEqual(['b', ANN]);
});

it('a reply quotes the stored message of the same chat, not the text that the sender of the reply claims', () => {
  const replyTo = (messageId: string) => {
    const payload = TextContent.create({ text: 'I never said this' });
    const reply = { rootMid: '', messageId, messageSeq: 1, fromUid: ANN, fromName: '', payload };
    return encodeMessagePayload({ ...TextContent.create({ text: 'look' }), reply });
  };
  const { messages } = store.receive([
    packet(1),
    packet(2, { fromUID: 'b' }),
    ...['1001', '1002', '77'].map((id, index) => packet(index + 3, { payload: replyTo(id) })),
  ]);
  const quoted = messages.slice(2).map((message) => message.quoted?.body);
  expect(quoted).toEqual([expect.objectContaining({ text: 'message 1' }), undefined, undefined]);
});
