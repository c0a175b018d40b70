/*
 * Checks how changes to messages affect what the store reports about conversations: the preview,
 * the unread count, the order of the list and the quotes in replies. Each test receives messages,
 * calls one or more store operations, and checks their return values or reads the conversations
 * again. Many operations return a conversation only if it has changed, so these results are
 * checked too.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import { encodeMessagePayload, TextContent } from '@/im/contents';
import { ANN, liveMessage } from './testRecords';
import { chat, openStore, receiveFromAnn, store } from './testStore';

beforeEach(openStore);

// Deleting a message doesn't mark it as read, so the unread count stays at 2.
it('a conversation’s preview shows the previous message after the last message is deleted', () => {
  receiveFromAnn(1, 2);
  expect(store.deleteMessage('message-2').conversation).toMatchObject({
    lastClientMsgNo: 'message-1',
    unreadCount: 2,
  });
  store.deleteMessage('message-1');
  expect(store.getConversation(chat)?.lastMessage).toBeUndefined();
});

// The preview shows message 2, so deleting message 1 doesn't affect the conversation. The second
// call finds the message already deleted.
it('deleteMessage returns the conversation only if its last message was deleted', () => {
  receiveFromAnn(1, 2);
  expect(store.deleteMessage('message-1')).toEqual({ isDeleted: true, conversation: undefined });
  expect(store.deleteMessage('message-1')).toEqual({ isDeleted: false });
});

// The message can be restored, but its conversation must stay deleted and must not be returned as
// an update.
it('restoring a message doesn’t bring back a conversation that the user has deleted in the meantime', () => {
  receiveFromAnn(1, 2);
  store.deleteMessage('message-2');
  store.deleteConversation(chat);
  expect(store.restoreMessage('message-2')?.conversation).toBeUndefined();
  expect(store.getConversations()).toEqual([]);
});

// Each sender has a separate chat with one unread message. Muting `b` leaves 2. Excluding Ann's
// chat leaves the one in `c`, and deleting `c` leaves the one in Ann's chat.
it('getUnreadCount omits muted and deleted conversations, and those that the caller excludes', () => {
  store.receive([liveMessage(1), liveMessage(2, { fromUID: 'b' }), liveMessage(3, { fromUID: 'c' })]);
  store.saveChannels([{ channelId: 'b', channelType: 1, mute: true }]);
  expect(store.getUnreadCount()).toBe(2);
  expect(store.getUnreadCount([chat])).toBe(1);
  store.deleteConversation({ channelId: 'c', channelType: 1 });
  expect(store.getUnreadCount()).toBe(1);
});

// Messages 1 and 2 are cleared, so of the three unread messages just the third still counts.
it('clearing a chat up to a message keeps only later messages unread', () => {
  receiveFromAnn(1, 2, 3);
  expect(store.clearChannelMessages(chat, 2).conversation).toMatchObject({ unreadCount: 1 });
});

it('clearUnread returns the conversation only if it had unread messages', () => {
  receiveFromAnn(1);
  expect(store.clearUnread(chat)).toMatchObject({ unreadCount: 0 });
  expect(store.clearUnread(chat)).toBeUndefined();
});

it('getConversations sorts by newest message and leaves out deleted conversations', () => {
  store.receive([liveMessage(1), liveMessage(2, { fromUID: 'b' }), liveMessage(3, { fromUID: 'c' })]);
  store.deleteConversation({ channelId: 'c', channelType: 1 });
  // `b` comes first because message 2 is newer than Ann's message 1.
  expect(store.getConversations().map((item) => item.channelId)).toEqual(['b', ANN]);
});

describe('the quoted message of a reply', () => {
  // Receives a reply from Ann whose quote carries its own text, which differs from that of any
  // message stored here.
  const receiveReplyTo = (messageId: string) => {
    const payload = TextContent.create({ text: 'I never said this' });
    const reply = { rootMid: '', messageId, messageSeq: 1, fromUid: ANN, fromName: '', payload };
    const content = encodeMessagePayload({ ...TextContent.create({ text: 'look' }), reply });
    return store.receive([liveMessage(9, { payload: content })]).messages[0]!;
  };

  it('shows the text that the phone has stored, not the text that the sender quoted', () => {
    receiveFromAnn(1);
    expect(receiveReplyTo('id-1').quoted?.body).toMatchObject({ text: 'message 1' });
  });

  // `id-2` is stored, but in the chat with `b`, while the reply is in Ann's chat. Finding the id
  // isn't enough: the quoted message must belong to the same chat. No message here has the id
  // `77`.
  it.each([
    ['is from another chat', 'id-2'],
    ['isn’t stored', '77'],
  ])('isn’t shown if the message %s', (_, messageId) => {
    store.receive([liveMessage(2, { fromUID: 'b' })]);
    expect(receiveReplyTo(messageId).quoted).toBeUndefined();
  });
});
