import { beforeEach, describe, expect, it, vi } from 'vitest';
import { ANN, conversation, info, packet, range } from '../store/testRecords';
import { startManagers } from './testManagers';

const chat = { channelId: ANN, channelType: 1 };
let im: Awaited<ReturnType<typeof startManagers>>;
/** The events that the app receives, in order. */
let events: unknown[];

beforeEach(async () => {
  im = await startManagers();
  events = [];
  im.events.newMessages.add('chat', (messages, kind) => events.push([messages.length, kind]));
  im.events.conversationsRefreshed.add('list', (items) => events.push(items[0]!.unreadCount));
  im.events.channelRefreshed.add('channels', (channel) => events.push(channel.mute));
});

it('a sync stores the changes, notifies the listeners, and then calls "done"', async () => {
  im.api.syncConversations.mockResolvedValue([conversation(range(1, 3), { unread: 3, mute: true })]);
  await im.conversations.syncConversations(() => events.push('done'));
  expect(events).toEqual([true, [1, 'history'], 3, 'done']);
  im.api.syncConversations.mockResolvedValue([conversation(range(4, 40), { unread: 40, mute: true })]);
  await im.conversations.syncConversations(() => events.push('done'));
  expect(events.slice(4)).toEqual([[37, 'catchUp'], 40, 'done']);
  expect(im.api.syncConversations.mock.calls).toEqual([[''], [`${ANN}:1:3`]]);
});

describe('the first sync', () => {
  const CHATS = range(1, 12).map((n) => {
    const channelId = `quon-${n}0`;
    const messages = range(1, 200).map((seq) => info(seq, { channelId, clientMsgNo: `${n}-${seq}` }));
    return conversation([], {
      channelId,
      lastMsgSeq: 200,
      lastClientMsgNo: `${n}-200`,
      messages,
      mute: true,
    });
  });
  const oldestIn = async (channelId: string) =>
    (await im.messages.syncChannelMessages({ channelId }, { size: 200 })).messages[0]?.messageSeq;

  beforeEach(() => im.api.syncConversations.mockResolvedValueOnce(CHATS).mockResolvedValue([]));

  it('lists all chats with their settings in one step, and announces none of their messages', async () => {
    const listed = vi.fn();
    im.events.conversationsRefreshed.add('test', (items) => listed(items.length));
    await im.conversations.syncConversations(() => events.push('done'));
    expect(listed.mock.calls).toEqual([[12]]);
    expect(events.filter((event) => event !== true)).toEqual([[12, 'history'], 0, 'done']);
    expect((await im.conversations.getAll()).filter(({ channel }) => channel.mute)).toHaveLength(12);
  });

  it('loads no history again if the app is closed before all histories are stored', async () => {
    await im.conversations.syncConversations(() => {});
    await im.database.closeImDatabase();
    await im.database.openImDatabase();
    expect(await oldestIn('quon-120')).toBe(1);
    await im.conversations.syncConversations(() => {});
    expect(im.api.syncConversations.mock.calls[1]![0].match(/:200/g)).toHaveLength(12);
    expect(im.api.syncChannelMessages).not.toHaveBeenCalled();
  });

  it('lets a search find all messages, even if their histories are not stored yet', async () => {
    await im.conversations.syncConversations(() => {});
    await im.database.closeImDatabase();
    await im.database.openImDatabase();
    expect(await im.messages.search('message 1')).toHaveLength(12);
  });
});

it('a sync without changes succeeds, and a sync without a reply rejects, so that it is repeated', async () => {
  im.api.syncConversations.mockResolvedValueOnce([]).mockResolvedValueOnce(undefined);
  await im.conversations.syncConversations(() => events.push('done'));
  const refused = im.conversations.syncConversations(() => events.push('done'));
  await expect(refused).rejects.toThrow('No answer');
  expect(events).toEqual(['done', 'done']);
});

it.each<[string, () => unknown]>([
  ['logout', () => im.database.closeImDatabase()],
  ['reconnect', () => im.connection.generation++],
])('a sync ignores a reply that arrives after a %s', async (_, change) => {
  im.api.syncConversations.mockImplementation(async () => {
    await change();
    return [conversation([1])];
  });
  await im.conversations.syncConversations(() => events.push('done'));
  await im.database.openImDatabase();
  expect(events).toEqual([]);
  expect(await im.conversations.getAll()).toEqual([]);
});

it('a sync rejects while the database is closed', async () => {
  void im.database.currentDb!.close();
  for (const _ of ['just closed', 'gone'])
    await expect(im.conversations.syncConversations(() => {})).rejects.toThrow('IM database is not open');
});

it('a sync rejects if the server does not reply within 15 s', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  im.api.syncConversations.mockReturnValue(new Promise(() => {}));
  const outcome = expect(im.conversations.syncConversations(() => events.push('done'))).rejects.toThrow();
  await vi.advanceTimersByTimeAsync(15_000);
  await outcome;
  vi.useRealTimers();
  expect(events).toEqual([]);
});

it('listeners are notified once when the user marks a conversation as read and deletes it', async () => {
  const cleared = vi.fn();
  im.events.allConversationsCleared.add('list', cleared);
  im.events.conversationDeleted.add('list', cleared);
  await im.messages.onRecv([packet(1)]);
  events = [];
  for (const _ of [1, 2]) {
    await im.conversations.updateRedDot(chat);
    await im.conversations.clearAllUnread();
    await im.conversations.deleteConversation(chat);
  }
  expect(events).toEqual([0]);
  expect(cleared.mock.calls).toEqual([[chat]]);
});

it('saving some fields of a channel leaves its other fields unchanged', async () => {
  await im.channels.saveChannels([{ ...chat, channelName: 'Ann', mute: true }]);
  await im.channels.updateChannelExtra(chat, { draftText: 'hi', hide: 1 });
  await im.channels.saveChannel({ ...chat, channelRemark: 'Annie' });
  const channel = await im.channels.updateChannelExtra(chat, { hide: null });
  expect(channel).toMatchObject({ channelName: 'Ann', channelRemark: 'Annie', extra: { draftText: 'hi' } });
  expect(await im.channels.updateChannelExtra(chat, { draftText: null })).toMatchObject({ extra: null });
  expect(await im.channels.updateChannelExtra({ ...chat, channelId: 'nobody' }, { hide: 1 })).toBeUndefined();
});
