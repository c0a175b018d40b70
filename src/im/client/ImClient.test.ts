/*
 * Runs whole `ImClient` instances against a chat server that is started for each test, and checks
 * what two people's phones receive, store and report. `startPhone` opens the database, connects
 * and waits for the session, so a test can send at once; its listeners collect statuses and texts
 * for later comparison. Messages arrive asynchronously, so results are polled with `eventually`.
 * The last test doesn't use that server: it shares one set of stores between two clients to
 * imitate an app restart.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { TextContent } from '@/im/contents';
import { TestChats } from '../../../backend/im/testChats';
import { ConnectionStatus } from './connection/ConnectionStatus';
import { TestPhone } from './connection/testPhone';
import { ImClient } from './ImClient';
import { ImOptions } from './ImOptions';
import type { ImApi } from './messages/ImApi';
import { openNodeSocket } from './openNodeSocket';
import { memoryStores } from './store/memoryStores';
import { ChannelType, type MessageRecord, MessageStatus } from './store/records';
import { conversation, ME, range, syncedMessage } from './store/testRecords';

type Person = ReturnType<TestChats['createUser']>;

let world: TestChats;
let ann: Person;
let ben: Person;
let clients: ImClient[];

// Longer than the 15 s of `eventually`, so that a single wait that fails reports its own assertion
// and not a general test timeout.
vi.setConfig({ testTimeout: 30_000 });

beforeEach(async () => {
  world = await TestChats.start();
  ann = world.createUser();
  ben = world.createUser();
  clients = [];
});
afterEach(async () => {
  // The clients disconnect before the server ends, so that they don't see its end as a lost
  // connection.
  await Promise.all(clients.map((client) => client.connection.disconnect()));
  await world.end();
});

/** Waits up to 15 s until the check passes, because real sockets can be slow on a busy machine. */
const eventually = (check: () => unknown) => vi.waitFor(check, 15_000);
const textOf = ({ body }: MessageRecord) => (body as TextContent).text;

/** A gateway that has no data. */
const emptyGateway: ImApi = {
  syncConversations: async () => [],
  syncChannelMessages: async () => [],
  syncMessageExtras: async () => [],
  uploadAttachment: async () => ({ failedWith: MessageStatus.failed }),
};

/** Connects a phone on which this person is logged in. */
async function startPhone({ uid, token }: Person) {
  // Replaces the test phone's own socket with a real one, which can reach the server at
  // `world.address`.
  const ports = { ...new TestPhone().ports, openSocket: openNodeSocket };
  const im = new ImClient(ports, memoryStores(), emptyGateway);
  // Registered before anything can fail, so that `afterEach` also disconnects a phone whose start
  // didn't finish.
  clients.push(im);
  const statuses: number[] = [];
  // Added before `connect`, so that `statuses` also contains the first successful connection.
  im.connection.statusChanged.add('test', (status) => statuses.push(status));
  const receivedTexts: string[] = [];
  im.events.newMessages.add('test', (messages) => receivedTexts.push(...messages.map(textOf)));
  // Creates new options for each call, because a logout empties `uid` and `token` in the existing
  // object. Reusing that object would open the database without an account.
  const openDatabase = () => im.setup(new ImOptions(uid, token, world.address));
  await openDatabase();
  await im.connection.connect();
  await eventually(() => expect(im.connection.isSessionReady()).toBe(true));
  return {
    im,
    statuses,
    receivedTexts,
    openDatabase,
    sendText: (text: string, to: Person) =>
      im.messages.sendMessage(TextContent.create({ text }), {
        channelId: to.uid,
        channelType: ChannelType.person,
      }),
    // The gateway returns no messages, so what this reads comes from the phone's own store.
    readChat: async (other: Person) => {
      const { messages } = await im.messages.syncChannelMessages({ channelId: other.uid });
      return messages.map((message) => ({
        text: textOf(message),
        status: message.status,
        number: message.messageSeq,
      }));
    },
  };
}

describe('ImClient', () => {
  it('delivers each message only once', async () => {
    const annsPhone = await startPhone(ann);
    const bensPhone = await startPhone(ben);

    await annsPhone.sendText('hello', ben);
    await eventually(() => expect(bensPhone.receivedTexts).toEqual(['hello']));
    await bensPhone.sendText('hi', ann);
    await eventually(() => expect(annsPhone.receivedTexts).toEqual(['hi']));

    const chat = [
      { text: 'hello', status: MessageStatus.sent, number: 1 },
      { text: 'hi', status: MessageStatus.sent, number: 2 },
    ];
    // Polled, because a sent message gets its final status and number only when the server's
    // confirmation has been processed.
    await eventually(async () => expect(await annsPhone.readChat(ben)).toEqual(chat));
    await eventually(async () => expect(await bensPhone.readChat(ann)).toEqual(chat));
    // Checked again after the whole exchange, so that a second delivery of the same message in the
    // meantime would be noticed.
    expect(bensPhone.receivedTexts).toEqual(['hello']);
    // Ann's message counts as unread, but Ben's own reply doesn't.
    expect(await bensPhone.im.conversations.getAllUnreadCount()).toBe(1);
  });

  it('reconnects and delivers messages after the server has restarted', async () => {
    const annsPhone = await startPhone(ann);
    const bensPhone = await startPhone(ben);
    await world.restart();
    // Ben must be connected first, because the fake conversation sync doesn't return missed messages.
    const connections = () => bensPhone.statuses.filter((status) => status === ConnectionStatus.connected);
    // One connection from `startPhone` and one after the restart make two.
    await eventually(() => expect(connections()).toHaveLength(2));

    await annsPhone.sendText('still there?', ben);

    await eventually(() => expect(bensPhone.receivedTexts).toEqual(['still there?']));
  });

  it('logs out when the same account logs in on another device', async () => {
    const firstPhone = await startPhone(ann);
    const secondPhone = await startPhone(ann);

    // The earlier statuses belong to the normal login, so just the last two are compared.
    await eventually(() =>
      expect(firstPhone.statuses.slice(-2)).toEqual([ConnectionStatus.lost, ConnectionStatus.kicked]),
    );
    expect(firstPhone.im.options).toMatchObject({ uid: '', token: '' });
    expect(firstPhone.im.database.isOpenForCurrentUser).toBe(false);
    await expect(firstPhone.sendText('still me', ben)).rejects.toThrow('IM account is not ready');

    await secondPhone.sendText('me now', ben);
    // The number is 1 because the first phone's rejected message never reached the server.
    const chat = [{ text: 'me now', status: MessageStatus.sent, number: 1 }];
    await eventually(async () => expect(await secondPhone.readChat(ben)).toEqual(chat));
  });

  it('marks unsent messages as failed when the user logs out', async () => {
    const { im, sendText, readChat, openDatabase } = await startPhone(ann);
    await im.connection.disconnect();
    im.connection.setBackground(true);
    // There is no connection at this point, so the message is stored but remains unsent.
    await sendText('too late', ben);

    await im.connection.disconnect({ isLogout: true });

    // The logout has closed the database, so it must be opened again to read what was stored.
    await openDatabase();
    // The number is 0 because the server never assigned one.
    expect(await readChat(ben)).toEqual([{ text: 'too late', status: MessageStatus.failed, number: 0 }]);
  });

  it('continues an interrupted first sync of the chats after a restart', async () => {
    const chats = range(1, 5).map((chat) => {
      const channelId = `quon-${chat}0`;
      // The number combines chat and message, such as `5-1`, so that a lookup by `clientMsgNo`
      // can't find a message of another chat.
      const messages = range(1, 3).map((seq) =>
        syncedMessage(seq, { channelId, clientMsgNo: `${chat}-${seq}` }),
      );
      return conversation([1, 2, 3], { channelId, messages });
    });
    const { ports } = new TestPhone();
    const stores = memoryStores();
    // Both clients get the same `stores`, so the second one finds what the first one left behind.
    const start = async () => {
      const im = new ImClient(ports, stores, { ...emptyGateway, syncConversations: async () => chats });
      clients.push(im);
      await im.setup(new ImOptions(ME, 'token', 'im.test:5100'));
      return im;
    };
    const first = await start();
    // Close the database when the chats appear in the list, before all of their messages are stored.
    const closed = new Promise<void>((resolve) => {
      first.events.conversationsRefreshed.add(
        'test',
        () => void first.database.closeImDatabase().then(resolve),
      );
    });
    await first.connection.connect();
    await closed;
    await first.connection.disconnect();

    // This client never connects. `setup` calls `storeHistories` without waiting for it, which is
    // why the check below has to poll.
    const offline = await start();

    const { clientMsgNo } = chats.at(-1)!.messages[0]!;
    await vi.waitFor(async () =>
      expect(await offline.messages.getWithClientMsgNo(clientMsgNo)).toBeDefined(),
    );
  });
});
