/*
 * Checks that changes to messages reach the chat page registered in `im.openChats`, and that new
 * messages stay out of other chats. Each test starts Ann's app afresh with a fake page open for
 * Ben's chat, then acts either from her app or through the fake backend. The effects arrive
 * asynchronously, so the tests poll the page's stored messages with `eventually` until they show
 * the new state.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import { type MessageRecord, MessageStatus } from '@/im/client/store/records';
import { TextContent } from '@/im/contents';
import {
  ann,
  ben,
  chatWith,
  eventually,
  type Person,
  startWorldForEachTest,
  type TestApp,
  world,
} from '@/test/testWorld';

startWorldForEachTest();

/** Sends a text message to Ann, and returns its id. */
const say = (from: Person, text: string) => String(world.say(from, ann, text).message!.id);

/** Opens a fake chat page, which stores the messages that it gets. */
function openChat({ im }: TestApp, partner: Person) {
  const messages = new Map<string, MessageRecord>();
  // A refreshed message has the same `clientMsgNo`, so it overwrites the old record. `Map` keeps
  // the key's first position, so `oldest` still returns that message afterwards.
  const put = (message: MessageRecord) => messages.set(message.clientMsgNo, message);
  const chat = {
    oldest: () => [...messages.values()][0],
    onNewMessages: (arrived: readonly MessageRecord[]) => arrived.forEach(put),
    onMessageRefreshed: put,
    onMessageDeleted: (clientMsgNo: string) => messages.delete(clientMsgNo),
    onHistoryCleared: () => messages.clear(),
  };
  im.openChats.add(chatWith(partner), chat);
  return chat;
}

describe('an open chat', () => {
  let app: TestApp;
  let chat: ReturnType<typeof openChat>;

  beforeEach(async () => {
    app = await world.startApp(ann);
    chat = openChat(app, ben);
  });

  const sendHi = () => app.im.messages.sendMessage(TextContent.create({ text: 'hi' }), chatWith(ben));

  it('shows whether a message was sent and read', async () => {
    await sendHi();
    await eventually(() => expect(chat.oldest()?.status).toBe(MessageStatus.sent));
    world.backend.messenger.actions.markRead(ben.uid, ann.uid, chat.oldest()!.messageId);
    await eventually(() => expect(chat.oldest()?.extra.readed).toBe(true));
  });

  it('receives no messages of other chats', async () => {
    const other = openChat(app, world.person());
    await sendHi();
    // Wait for Ben's page first, or the next check would pass merely because nothing has arrived
    // yet. `OpenChats` serves the pages in one synchronous loop, so the other page has had its
    // turn by then.
    await eventually(() => expect(chat.oldest()).toBeDefined());
    expect(other.oldest()).toBeUndefined();
  });

  it('shows that a received message was recalled', async () => {
    const id = say(ben, 'oops');
    await eventually(() => expect(chat.oldest()?.messageId).toBe(id));
    world.backend.messenger.actions.recall(ben.uid, ann.uid, id);
    await eventually(() => expect(chat.oldest()?.extra.revoke).toBe(true));
  });

  it('removes a message that the user deletes on another device', async () => {
    const id = say(ben, 'hello');
    // The page must hold the message before the deletion, or the later wait for `undefined` would
    // succeed at once.
    await eventually(() => expect(chat.oldest()?.messageId).toBe(id));
    world.backend.messenger.actions.deleteMessages(ann.uid, ben.uid, [id]);
    await eventually(() => expect(chat.oldest()).toBeUndefined());
    expect((await app.im.conversations.getAll())[0]?.lastMessage).toBeUndefined();
  });
});
