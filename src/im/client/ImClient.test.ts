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
import { type MessageRecord, MessageStatus } from './store/records';
import { conversation, info, ME, range } from './store/testRecords';

type Person = ReturnType<TestChats['createUser']>;

let world: TestChats;
let phones: ImClient[];

vi.setConfig({ testTimeout: 30_000 });

beforeEach(async () => {
  world = await TestChats.start();
  phones = [];
});
afterEach(async () => {
  await Promise.all(phones.map((phone) => phone.connection.disconnect(false)));
  await world.end();
});

async function signIn({ uid, token }: Person) {
  const api: ImApi = {
    syncConversations: async () => [],
    syncChannelMessages: async () => [],
    syncMessageExtras: async () => [],
    uploadAttachment: async () => ({ failedWith: 2 }),
  };
  const ports = { ...new TestPhone().ports, openSocket: openNodeSocket };
  const im = new ImClient(ports, memoryStores(), api);
  phones.push(im);
  const statuses: number[] = [];
  im.connection.statusChanged.add('test', (status) => statuses.push(status));
  const receivedTexts: string[] = [];
  im.events.newMessages.add('test', (messages) => receivedTexts.push(...messages.map(textOf)));
  const options = () => new ImOptions(uid, token, world.address);
  await im.setup(options());
  await im.connection.connect();
  const sendText = (text: string, to: Person) =>
    im.messages.sendMessage(TextContent.create({ text }), { channelId: to.uid, channelType: 1 });
  const readChat = async (other: Person) => {
    const { messages } = await im.messages.syncChannelMessages({ channelId: other.uid });
    return messages.map((message) => [textOf(message), message.status, message.messageSeq]);
  };
  return { im, statuses, receivedTexts, options, sendText, readChat };
}

const textOf = ({ body }: MessageRecord) => (body as ReturnType<typeof TextContent.create>).text;
const { sent, failed } = MessageStatus;
/** Real sockets can be slow on a busy machine. */
const eventually = (check: () => unknown) => vi.waitFor(check, 15_000);

describe('two phones', () => {
  it('receive each other’s messages once, also after a restart of the server', async () => {
    const [ann, ben] = [world.createUser(), world.createUser()];
    const [a, b] = [await signIn(ann), await signIn(ben)];
    await a.sendText('hello', ben);
    await eventually(() => expect(b.receivedTexts).toEqual(['hello']));
    await b.sendText('hi', ann);
    await eventually(() => expect(a.receivedTexts).toEqual(['hi']));

    await world.restart();
    // Ben must be connected first, because the fake conversation sync doesn't return missed messages.
    const connects = () => b.statuses.filter((status) => status === ConnectionStatus.connected);
    await eventually(() => expect(connects()).toHaveLength(2));
    await a.sendText('still there?', ben);
    await eventually(() => expect(b.receivedTexts).toEqual(['hello', 'still there?']));
    const chat = [
      ['hello', sent, 1],
      ['hi', sent, 2],
      ['still there?', sent, 3],
    ];
    await eventually(async () => expect(await a.readChat(ben)).toEqual(chat));
    expect(await b.readChat(ann)).toEqual(chat);
    expect(await b.im.conversations.getAllUnreadCount()).toBe(2);
  });

  it('cannot use the same account at the same time: the login on the second one logs the first one out', async () => {
    const [ann, ben] = [world.createUser(), world.createUser()];
    const first = await signIn(ann);
    await eventually(() => expect(first.im.connection.isSessionReady()).toBe(true));
    const second = await signIn(ann);
    await eventually(() =>
      expect(first.statuses.slice(-2)).toEqual([ConnectionStatus.lost, ConnectionStatus.kicked]),
    );
    expect(first.im.options).toMatchObject({ uid: '', token: '' });
    expect(first.im.database.isOpenForCurrentUser).toBe(false);
    await expect(first.sendText('still me', ben)).rejects.toThrow('IM account is not ready');
    await second.sendText('me now', ben);
    await eventually(async () => expect(await second.readChat(ben)).toEqual([['me now', sent, 1]]));
  });
});

it('the histories of the first sync are stored after a restart if the app was closed too early, even offline', async () => {
  const { ports } = new TestPhone();
  const stores = memoryStores();
  const infos = range(1, 5).map((chat) => {
    const channelId = `quon-${chat}0`;
    const messages = range(1, 3).map((seq) => info(seq, { channelId, clientMsgNo: `${chat}-${seq}` }));
    return conversation([1, 2, 3], { channelId, messages });
  });
  const start = async () => {
    const im = new ImClient(ports, stores, { syncConversations: async () => infos } as unknown as ImApi);
    await im.setup(new ImOptions(ME, 'token', 'im.test:5100'));
    return im;
  };
  const isStored = async (im: ImClient, chat: number) =>
    (await im.messages.getWithClientMsgNo(`${chat}-1`)) !== undefined;

  const first = await start();
  const closed = new Promise<void>((resolve) => {
    first.events.conversationsRefreshed.add(
      'test',
      () => void first.database.closeImDatabase().then(resolve),
    );
  });
  await first.connection.connect();
  await closed;
  await first.connection.disconnect(false);

  const second = await start();
  await vi.waitFor(async () => expect(await isStored(second, 5)).toBe(true));
});

it('a logout marks unsent messages as failed', async () => {
  const [ann, ben] = [world.createUser(), world.createUser()];
  const { im, sendText, readChat, options } = await signIn(ann);
  im.connection.setBackground(true);
  await sendText('too late', ben);
  await im.connection.disconnect(true);
  await im.setup(options());
  expect(await readChat(ben)).toEqual([['too late', failed, 0]]);
});
