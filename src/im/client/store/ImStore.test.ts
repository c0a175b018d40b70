import { beforeEach, describe, expect, it } from 'vitest';
import { CmdContent, encodeMessagePayload, ImageContent, LocationContent, TextContent } from '@/im/contents';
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

const storedCount = () => db.queryNumber('SELECT count(*) FROM message');

describe('received messages', () => {
  it('are stored in the chat with their sender', () => {
    const { messages, conversations } = store.receive([packet(1), packet(2)]);
    expect(seqs(messages)).toEqual([1, 2]);
    expect(conversations).toMatchObject([
      { ...chat, lastMsgSeq: 2, lastMessage: { body: { text: 'message 2' } } },
    ]);
    expect(store.getMessage('no-1')).toEqual(messages[0]);
  });

  it('increase the unread count of their chat only if they have the unread flag', () => {
    store.receive([packet(1), packet(2), packet(3, { flags: 0 })]);
    expect(unread()).toBe(2);
  });

  it('are stored and counted once if they arrive live several times', () => {
    store.receive([packet(1), packet(2)]);
    const { messages } = store.receive([packet(2), packet(2), packet(3)]);
    expect(seqs(messages)).toEqual([3]);
    expect(storedCount()).toBe(3);
    expect(unread()).toBe(3);
  });

  it('are stored and counted once if they also arrive in syncs', () => {
    store.receive([packet(1), packet(2)]);
    const { messages } = store.saveConversationSync([conversation([1, 2, 3], { unread: 3 })]);
    store.saveHistory([info(1), info(2), info(3)]);
    expect(seqs(messages)).toEqual([3]);
    expect(storedCount()).toBe(3);
    expect(unread()).toBe(3);
  });

  it('are hidden if they are visible only to other users', () => {
    const visibleTo = (uids: unknown) => JSON.stringify({ ...JSON.parse(text('psst')), visibles: uids });
    const { messages } = store.receive([
      packet(1, { payload: visibleTo(['other']) }),
      packet(2, { payload: visibleTo([]) }),
      packet(3, { payload: visibleTo([ME]) }),
      packet(4, { payload: visibleTo('not a list') }),
    ]);
    store.saveHistory([info(1, { payloadJson: visibleTo(['other']) })]);
    expect(seqs(messages)).toEqual([3, 4]);
    expect(seqs(page().messages)).toEqual([3, 4]);
    expect(unread()).toBe(2);
  });

  it('are stored even if their payload is invalid', () => {
    const deep = `{"type":11,"x":${'['.repeat(50_000)}"\\u006c"${']'.repeat(50_000)}}`;
    const payloads = ['', 'no json', '[1]', '{"type":"x"}', deep, '{"type":16,"location":7}'];
    const { messages } = store.receive(payloads.map((payload, index) => packet(index + 1, { payload })));
    const UNREADABLE = 97;
    expect(messages.map((message) => message.type)).toEqual([
      ...Array(5).fill(UNREADABLE),
      LocationContent.type,
    ]);
    expect(storedCount()).toBe(6);
  });

  it('are stored without the local file paths that the sender has added', () => {
    const image = ImageContent.create({ url: 'u', localPath: '/etc/passwd' });
    const escaped = encodeMessagePayload(image).replace('localPath', '\\u006cocalPath');
    const { messages } = store.receive([packet(1, { payload: escaped })]);
    expect(messages[0]!.body).toMatchObject({ url: 'u', localPath: '' });
    expect(store.getMessage('no-1')!.content).not.toContain('passwd');
  });

  it('are returned but not stored if they are commands or have the no-persist flag', () => {
    const command = JSON.stringify({ type: CmdContent.type, cmd: 'Block', param: {} });
    const flags = MessageFlag.noPersist;
    const arrivals = store.receive([packet(0, { flags, payload: command }), packet(0, { flags })]);
    expect(arrivals.commands).toMatchObject([{ message: { body: { cmd: 'Block' } } }]);
    expect(arrivals.messages).toHaveLength(1);
    expect(storedCount()).toBe(0);
  });

  it('include the sender’s name and avatar in a group if the phone knows the sender', () => {
    store.saveChannels([{ ...chat, channelName: 'Ann', avatar: 'a.png' }]);
    const inGroup = { channelId: 'g1', channelType: 2 };
    const { messages } = store.receive([packet(1, inGroup), packet(2, { ...inGroup, fromUID: 'quon-9' })]);
    expect(messages.map((message) => message.member)).toEqual([
      { memberUid: ANN, memberName: 'Ann', memberAvatar: 'a.png' },
      undefined,
    ]);
    expect(store.getConversation(inGroup)).toMatchObject({ lastMsgSeq: 2, unreadCount: 2 });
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

  it('that failed keep their position until they are sent again', () => {
    const message = write('a');
    store.receive([packet(1)]);
    expect(markFailed(message)?.conversation?.lastClientMsgNo).toBe('a');
    expect(store.receive([packet(2)]).conversations).toMatchObject([{ lastClientMsgNo: 'no-2' }]);
    expect(clientMsgNos(page().messages)).toEqual(['no-1', 'a', 'no-2']);
    store.startResend('a', 1_800_000_200);
    expect(clientMsgNos(page().messages)).toEqual(['no-1', 'no-2', 'a']);
  });

  it('are returned for sending after a restart if they are still unsent', () => {
    acknowledge(write('sent'), 1);
    write('deleted');
    const { timestamp } = write('first');
    write('second');
    store.deleteMessage('deleted');
    expect(clientMsgNos(store.failUnsent(timestamp))).toEqual(['first', 'second']);
  });

  it('are marked as failed after a restart if they are too old', () => {
    acknowledge(write('sent'), 1);
    const { timestamp } = write('old');
    expect(store.failUnsent(timestamp + 1)).toEqual([]);
    expect(page().messages).toMatchObject([{ status: MessageStatus.sent }, { status: MessageStatus.failed }]);
  });

  describe('after a logout', () => {
    beforeEach(() => {
      acknowledge(write('sent'), 1);
      markFailed(write('failed'));
      store.receive([packet(2)]);
      write('waiting');
      const unsent = store.getUnsentChats();
      openStore();
      store.addUnsentChats(unsent);
      store.addUnsentChats(unsent);
      store.saveConversationSync([conversation([1, 2], { unread: 1 })]);
    });

    it('return to their old positions at the next login', () => {
      expect(clientMsgNos(page().messages)).toEqual(['no-1', 'failed', 'no-2', 'waiting']);
    });

    it('remain the last message of their conversation after a new login, even if they fail', () => {
      const withoutNews = conversation([], { unread: 1, lastMsgSeq: 2, lastClientMsgNo: 'no-2' });
      store.failUnsent(Infinity);
      store.saveConversationSync([withoutNews]);
      expect(store.getConversation(chat)).toMatchObject({ lastClientMsgNo: 'waiting', unreadCount: 1 });
    });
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

  it('aren’t replaced by another user’s message with the same clientMsgNo', () => {
    const { clientSeq } = write('a');
    store.receive([packet(3, { clientMsgNo: 'a' })]);
    store.receive([packet(3, { clientMsgNo: 'a' })]);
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
  expect(store.deleteMessage('no-2').conversation).toMatchObject({ lastClientMsgNo: 'no-1', unreadCount: 2 });
  store.deleteMessage('no-1');
  expect(store.getConversation(chat)?.lastMessage).toBeUndefined();
});

it('deleteMessage returns no conversation if its last message stays the same', () => {
  store.receive([packet(1), packet(2)]);
  expect(store.deleteMessage('no-1')).toEqual({ isDeleted: true, conversation: undefined });
  expect(store.deleteMessage('no-1')).toEqual({ isDeleted: false });
});

it('getUnreadCount leaves out muted, deleted and excluded conversations', () => {
  store.receive([packet(1), packet(2, { fromUID: 'b' }), packet(3, { fromUID: 'c' })]);
  store.saveChannels([{ channelId: 'b', channelType: 1, mute: true }]);
  expect(store.getUnreadCount()).toBe(2);
  expect(store.getUnreadCount([chat])).toBe(1);
  store.deleteConversation({ channelId: 'c', channelType: 1 });
  expect(store.getUnreadCount()).toBe(1);
});

it('clearUnread returns the conversation only if it had unread messages', () => {
  store.receive([packet(1)]);
  expect(store.clearUnread(chat)).toMatchObject({ unreadCount: 0 });
  expect(store.clearUnread(chat)).toBeUndefined();
});

it('getConversations leaves out deleted conversations, and starts with the newest message', () => {
  store.receive([packet(1), packet(2, { fromUID: 'b' }), packet(3, { fromUID: 'c' })]);
  store.deleteConversation({ channelId: 'c', channelType: 1 });
  expect(store.getConversations().map((item) => item.channelId)).toEqual(['b', ANN]);
});

describe('the quoted message of a reply', () => {
  const receiveReplyTo = (messageId: string) => {
    const payload = TextContent.create({ text: 'I never said this' });
    const reply = { rootMid: '', messageId, messageSeq: 1, fromUid: ANN, fromName: '', payload };
    const content = encodeMessagePayload({ ...TextContent.create({ text: 'look' }), reply });
    return store.receive([packet(9, { payload: content })]).messages[0]!;
  };

  it('shows the stored text, not the text that the reply contains', () => {
    store.receive([packet(1)]);
    expect(receiveReplyTo('1001').quoted?.body).toMatchObject({ text: 'message 1' });
  });

  it.each([
    ['is from another chat', '1002'],
    ['isn’t stored', '77'],
  ])('is missing if it %s', (_, messageId) => {
    store.receive([packet(2, { fromUID: 'b' })]);
    expect(receiveReplyTo(messageId).quoted).toBeUndefined();
  });
});
