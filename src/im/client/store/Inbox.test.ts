/*
 * Checks what happens to incoming messages on their way through `ImStore` into the database. The
 * tests send batches through live packets, a conversation sync or a history sync, then compare the
 * returned arrivals with what later queries give: rows, pages and unread counts. They share the
 * imported `store` and `db`, and the exact counts rely on `openStore` running before each test.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import { CmdContent, encodeMessagePayload, ImageContent, LocationContent } from '@/im/contents';
import { MessageFlag } from '../wire/packets';
import { ANN, conversation, liveMessage, ME, syncedMessage, text } from './testRecords';
import { chat, db, openStore, page, receiveFromAnn, seqs, store, unread } from './testStore';

beforeEach(openStore);

/**
 * Hidden messages count too, so a duplicate that was kept as a deleted row would show up here.
 */
const storedCount = () => db.queryNumber('SELECT count(*) FROM message');

describe('received messages', () => {
  it('are stored in the chat with their sender', () => {
    const { messages, conversations } = receiveFromAnn(1, 2);
    expect(seqs(messages)).toEqual([1, 2]);
    expect(conversations).toMatchObject([
      { ...chat, lastMsgSeq: 2, lastMessage: { body: { text: 'message 2' } } },
    ]);
    // Without a group or a reply, `storeMessage` returns the incoming record plus its row id and
    // doesn't read it back. This compares that record with the queried one.
    expect(store.getMessage('message-1')).toEqual(messages[0]);
  });

  it('increase the unread count only if their packets contain the unread flag', () => {
    store.receive([liveMessage(1), liveMessage(2), liveMessage(3, { flags: 0 })]);
    expect(unread()).toBe(2);
  });

  it('aren’t duplicated if they arrive several times', () => {
    receiveFromAnn(1, 2);
    // Message 2 is already stored and comes twice more. Each copy is a `duplicate`, which never
    // reaches `arrivals.messages`, so only message 3 raises the unread count, from 2 to 3.
    const { messages } = receiveFromAnn(2, 2, 3);
    expect(seqs(messages)).toEqual([3]);
    expect(storedCount()).toBe(3);
    expect(unread()).toBe(3);
  });

  it('aren’t duplicated if a sync returns the same messages', () => {
    receiveFromAnn(1, 2);
    const { messages } = store.saveConversationSync([conversation([1, 2, 3], { unread: 3 })]);
    store.saveHistory([syncedMessage(1), syncedMessage(2), syncedMessage(3)]);
    expect(seqs(messages)).toEqual([3]);
    expect(storedCount()).toBe(3);
    expect(unread()).toBe(3);
  });

  it('are hidden if the user isn’t on their list of permitted readers', () => {
    const visibleTo = (uids: unknown) => JSON.stringify({ ...JSON.parse(text('psst')), visibles: uids });
    const { messages } = store.receive([
      liveMessage(1, { payload: visibleTo(['other']) }),
      liveMessage(2, { payload: visibleTo([]) }),
      liveMessage(3, { payload: visibleTo([ME]) }),
      liveMessage(4, { payload: visibleTo('not a list') }),
    ]);
    // `receive` drops hidden messages without storing a row, so this sync inserts message 1 for
    // the first time, as deleted. The page must still leave it out.
    store.saveHistory([syncedMessage(1, { payloadJson: visibleTo(['other']) })]);
    expect(seqs(messages)).toEqual([3, 4]);
    expect(seqs(page().messages)).toEqual([3, 4]);
    expect(unread()).toBe(2);
  });

  it('are stored even if their payload is invalid', () => {
    // The brackets balance, so this is well-formed JSON, yet it must end up as unreadable as the
    // malformed payloads.
    const deep = `{"type":11,"x":${'['.repeat(50_000)}"\\u006c"${']'.repeat(50_000)}}`;
    const payloads = ['', 'no json', '[1]', '{"type":"x"}', deep, '{"type":16,"location":7}'];
    const { messages } = store.receive(payloads.map((payload, index) => liveMessage(index + 1, { payload })));
    const UNREADABLE = 97;
    // The last payload keeps its own type, because only its `location` field is invalid.
    expect(messages.map((message) => message.type)).toEqual([
      ...Array(5).fill(UNREADABLE),
      LocationContent.type,
    ]);
    expect(storedCount()).toBe(6);
  });

  it('are stored without the sender’s local file paths', () => {
    const image = ImageContent.create({ url: 'u', localPath: '/etc/passwd' });
    // The escape decodes to the same key, so a search of the raw text for `localPath` would miss
    // it.
    const escaped = encodeMessagePayload(image).replace('localPath', '\\u006cocalPath');
    const { messages } = store.receive([liveMessage(1, { payload: escaped })]);
    expect(messages[0]!.body).toMatchObject({ url: 'u', localPath: '' });
    // `content` is the stored text from which `body` is parsed again, so cleaning only `body`
    // would leave the path in the database.
    expect(store.getMessage('message-1')!.content).not.toContain('passwd');
  });

  it('aren’t stored if they are commands or have the no-persist flag', () => {
    const command = JSON.stringify({ type: CmdContent.type, cmd: 'Block', param: {} });
    const flags = MessageFlag.noPersist;
    const arrivals = store.receive([liveMessage(0, { flags, payload: command }), liveMessage(0, { flags })]);
    expect(arrivals.commands).toMatchObject([{ message: { body: { cmd: 'Block' } } }]);
    expect(arrivals.messages).toHaveLength(1);
    expect(storedCount()).toBe(0);
  });

  it('include the sender’s name and avatar in group chats if the sender’s profile is stored', () => {
    store.saveChannels([{ ...chat, channelName: 'Ann', avatar: 'a.png' }]);
    const inGroup = { channelId: 'g1', channelType: 2 };
    const { messages } = store.receive([
      liveMessage(1, inGroup),
      liveMessage(2, { ...inGroup, fromUID: 'quon-9' }),
    ]);
    // The second sender has neither a channel row nor a member row, so the joined name is null and
    // `member` is left out.
    expect(messages.map((message) => message.member)).toEqual([
      { memberUid: ANN, memberName: 'Ann', memberAvatar: 'a.png' },
      undefined,
    ]);
    expect(store.getConversation(inGroup)).toMatchObject({ lastMsgSeq: 2, unreadCount: 2 });
  });
});
