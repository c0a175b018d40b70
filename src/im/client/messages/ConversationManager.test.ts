import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { ANN, conversation, liveMessage, range, syncedMessage } from '../store/testRecords';
import { startManagers } from './testManagers';

const chat = { channelId: ANN, channelType: 1 };
let im: Awaited<ReturnType<typeof startManagers>>;
/** What the app is notified about, in order. */
let events: string[];

beforeEach(async () => {
  im = await startManagers();
  events = [];
  im.events.newMessages.add('test', (messages, kind) => events.push(`${messages.length} new (${kind})`));
  im.events.conversationsRefreshed.add('test', ([item]) => events.push(`${item!.unreadCount} unread`));
  im.events.channelRefreshed.add('test', ({ mute }) => events.push(mute ? 'muted' : 'not muted'));
});

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const sync = () => im.conversations.syncConversations(() => events.push('done'));

describe('syncConversations', () => {
  it('notifies the listeners of all changes before calling the `done` callback', async () => {
    im.api.syncConversations.mockResolvedValue([conversation(range(1, 3), { unread: 3, mute: true })]);
    await sync();
    expect(events).toEqual(['muted', '1 new (history)', '3 unread', 'done']);
  });

  it.each([
    ['live', 19],
    ['catchUp', 20],
  ])('reports messages as "%s" if there are %i new messages', async (kind, count) => {
    im.api.syncConversations.mockResolvedValueOnce([conversation([1])]);
    await sync();
    events = [];
    im.api.syncConversations.mockResolvedValueOnce([conversation(range(2, count + 1), { unread: count })]);
    await sync();
    expect(events).toEqual([`${count} new (${kind})`, `${count} unread`, 'done']);
  });

  it('requests only changes since the last sync', async () => {
    im.api.syncConversations.mockResolvedValue([conversation(range(1, 3))]);
    await sync();
    await sync();
    expect(im.api.syncConversations.mock.calls).toEqual([[''], [`${ANN}:1:3`]]);
  });

  it('succeeds if nothing has changed', async () => {
    im.api.syncConversations.mockResolvedValue([]);
    await sync();
    expect(events).toEqual(['done']);
  });

  it('calls `done` and then rejects if the request fails', async () => {
    im.api.syncConversations.mockResolvedValue(undefined);
    await expect(sync()).rejects.toThrow('No answer');
    expect(events).toEqual(['done']);
  });

  it('rejects without calling `done` if the server doesn’t reply within 30 s', async () => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    im.api.syncConversations.mockReturnValue(new Promise(() => {}));
    const outcome = expect(sync()).rejects.toThrow('No answer within 30000 ms');
    await vi.advanceTimersByTimeAsync(30_000);
    await outcome;
    expect(events).toEqual([]);
  });

  it.each<[string, () => unknown]>([
    ['logout', () => im.database.closeImDatabase()],
    ['reconnect', () => im.connection.generation++],
  ])('ignores a reply that arrives after a %s', async (_, change) => {
    im.api.syncConversations.mockImplementation(async () => {
      await change();
      return [conversation([1])];
    });
    await sync();
    await im.database.openImDatabase();
    expect(events).toEqual([]);
    expect(await im.conversations.getAll()).toEqual([]);
  });

  it('rejects if the database is closed or being closed', async () => {
    const closing = im.database.currentDb!.close();
    await expect(sync()).rejects.toThrow('IM database is not open');
    await closing;
    await expect(sync()).rejects.toThrow('IM database is not open');
  });
});

describe('the first sync', () => {
  const CHAT_COUNT = 12;
  const chats = range(1, CHAT_COUNT).map((n) => {
    const channelId = `quon-${n}0`;
    const messages = range(1, 200).map((seq) =>
      syncedMessage(seq, { channelId, clientMsgNo: `${n}-${seq}` }),
    );
    const last = { lastMsgSeq: 200, lastClientMsgNo: `${n}-200` };
    return conversation([], { channelId, messages, mute: true, ...last });
  });

  beforeEach(() => {
    im.api.syncConversations.mockResolvedValueOnce(chats).mockResolvedValue([]);
  });

  /** Closes the app before it has stored the histories of all chats. */
  async function restartAfterSync(): Promise<void> {
    await sync();
    await im.database.closeImDatabase();
    await im.database.openImDatabase();
  }

  it('delivers all chats in one update, with their mute settings', async () => {
    const listed = vi.fn();
    im.events.conversationsRefreshed.add('list', (items) => listed(items.length));
    await sync();
    expect(listed.mock.calls).toEqual([[CHAT_COUNT]]);
    const stored = await im.conversations.getAll();
    expect(stored.filter(({ channel }) => channel.mute)).toHaveLength(CHAT_COUNT);
  });

  it('notifies the app only of each chat’s last message, not of the whole history', async () => {
    await sync();
    expect(events.filter((event) => event.includes('new'))).toEqual([`${CHAT_COUNT} new (history)`]);
  });

  it('isn’t repeated if the app restarts while chat histories are being stored', async () => {
    await restartAfterSync();
    const { messages } = await im.messages.syncChannelMessages({ channelId: 'quon-120' }, { size: 200 });
    expect(messages[0]?.messageSeq).toBe(1);
    await sync();
    const [, [secondSyncKey]] = im.api.syncConversations.mock.calls as [[string], [string]];
    expect(secondSyncKey.match(/:200/g)).toHaveLength(CHAT_COUNT);
    expect(im.api.syncChannelMessages).not.toHaveBeenCalled();
  });

  it('makes all messages searchable, even if the app restarts immediately afterwards', async () => {
    await restartAfterSync();
    expect(await im.messages.search('message 1')).toHaveLength(CHAT_COUNT);
  });

  it('doesn’t delay the first search results until all chat histories are stored', async () => {
    await restartAfterSync();
    // Each reading of the clock adds one second. The database then stores only one history per call.
    let now = 0;
    vi.spyOn(performance, 'now').mockImplementation(() => (now += 1000));
    const showFirst = vi.fn();
    await im.messages.search('message 1', showFirst);
    expect(showFirst.mock.calls).toMatchObject([[[{ searchableWord: '' }]]]);
  });
});

it('marking a conversation as read a second time doesn’t notify the app again', async () => {
  await im.messages.onRecv([liveMessage(1)]);
  events = [];
  await im.conversations.updateRedDot(chat);
  await im.conversations.updateRedDot(chat);
  expect(events).toEqual(['0 unread']);
});

it('marking all conversations as read a second time doesn’t notify the app again', async () => {
  const cleared = vi.fn();
  im.events.allConversationsCleared.add('test', cleared);
  await im.messages.onRecv([liveMessage(1)]);
  await im.conversations.clearAllUnread();
  await im.conversations.clearAllUnread();
  expect(cleared).toHaveBeenCalledOnce();
});

it('deleting a conversation a second time doesn’t notify the app again', async () => {
  const deleted = vi.fn();
  im.events.conversationDeleted.add('test', deleted);
  await im.messages.onRecv([liveMessage(1)]);
  await im.conversations.deleteConversation(chat);
  await im.conversations.deleteConversation(chat);
  expect(deleted.mock.calls).toEqual([[chat]]);
});
