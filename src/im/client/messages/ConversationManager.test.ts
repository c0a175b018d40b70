/*
 * Tests the conversation list against a mocked server API and a database that tests can close and
 * reopen. Most sync tests queue a server reply, run `syncConversations` and compare the recorded
 * notifications, whose order matters. The group for the first sync uses long histories to check
 * what is stored, announced and searchable when the app restarts right afterwards. The last tests
 * repeat an action to show that only a real change is announced.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { ConversationInfo } from '@/api/schema/gen/im/v1/im_pb';
import { ANN, conversation, liveMessage, range, syncedMessage, text } from '../store/testRecords';
import { startManagers } from './testManagers';

const annsChat = { channelId: ANN, channelType: 1 };
let im: Awaited<ReturnType<typeof startManagers>>;
/** What the app was notified about, in order. */
let events: string[];

beforeEach(async () => {
  im = await startManagers();
  events = [];
  // The listeners look up `events` when they are called, so a test can assign a new array to drop
  // earlier entries.
  im.events.newMessages.add('test', (messages, kind) => events.push(`${kind} messages: ${messages.length}`));
  im.events.conversationsRefreshed.add('test', ([item]) => events.push(`unread: ${item!.unreadCount}`));
  im.events.channelRefreshed.add('test', ({ mute }) => events.push(mute ? 'muted' : 'not muted'));
});

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const done = () => events.push('done');
/**
 * Syncs with the server, which replies with these chats. `conversation([1, 2])` is the chat with Ann, with her
 * messages 1 and 2. Without a reply, the request fails.
 */
function sync(reply?: readonly ConversationInfo[]): Promise<void> {
  // Applies to one request only, so each sync needs its own reply. It must be queued before the
  // sync starts.
  im.api.syncConversations.mockResolvedValueOnce(reply);
  return im.conversations.syncConversations(done);
}

describe('syncConversations', () => {
  it('notifies the listeners of all changes before calling the `done` callback', async () => {
    await sync([conversation([1], { unread: 1, mute: true })]);
    expect(events).toEqual(['muted', 'history messages: 1', 'unread: 1', 'done']);
  });

  it.each([
    ['live', 19],
    ['catchUp', 20],
  ])('reports messages as "%s" if there are %i new messages', async (kind, count) => {
    // The first sync reports its messages as `history`, whatever their number. Only a later one
    // can be `live` or `catchUp`.
    await sync([conversation([1])]);
    events = [];
    // The new messages start at 2, so a count of 19 gives 2 to 20. That is just below the limit of
    // 20, at which `catchUp` begins.
    await sync([conversation(range(2, count + 1), { unread: count })]);
    expect(events).toEqual([`${kind} messages: ${count}`, `unread: ${count}`, 'done']);
  });

  it('requests only changes since the last sync', async () => {
    await sync([conversation([1, 2, 3])]);
    await sync([]);
    const everything = '';
    // The key names the last stored message of the chat, here number 3, so the server can leave
    // out the earlier ones.
    const afterMessage3 = `${annsChat.channelId}:${annsChat.channelType}:3`;
    expect(im.api.syncConversations.mock.calls).toEqual([[everything], [afterMessage3]]);
  });

  it('succeeds if nothing has changed', async () => {
    await sync([]);
    expect(events).toEqual(['done']);
  });

  it('calls `done` and then rejects if the request fails', async () => {
    await expect(sync()).rejects.toThrow('No answer');
    expect(events).toEqual(['done']);
  });

  it('rejects without calling `done` if the server doesn’t reply within 30 s', async () => {
    // Replaces only the timer functions that the timeout needs; other sources of time stay real.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    im.api.syncConversations.mockReturnValue(new Promise(() => {}));
    const syncing = im.conversations.syncConversations(done);
    // Attached before the time advances. Otherwise the promise would reject while nothing handles
    // it, which counts as an unhandled rejection.
    const outcome = expect(syncing).rejects.toThrow('No answer within 30000 ms');
    // The async variant also lets promise callbacks run, which the sync needs to get past reading
    // its key and start the timeout.
    await vi.advanceTimersByTimeAsync(30_000);
    await outcome;
    expect(events).toEqual([]);
  });

  it.each<[string, () => unknown]>([
    ['logout', () => im.database.closeImDatabase()],
    // Each connection has its own generation.
    ['reconnect', () => im.connection.generation++],
  ])('ignores a reply that arrives after a %s', async (_, change) => {
    // Makes the change while the request is under way, after the sync has noted its database and
    // generation. The check that follows the reply then finds a difference.
    im.api.syncConversations.mockImplementation(async () => {
      await change();
      return [conversation([1])];
    });
    await im.conversations.syncConversations(done);
    // Opens the database again after the logout case, so that the last check looks at what was
    // stored.
    await im.database.openImDatabase();
    expect(events).toEqual([]);
    expect(await im.conversations.getAll()).toEqual([]);
  });

  it('rejects if the database is closed or being closed', async () => {
    // Deliberately not awaited: the first sync runs while the database is closing, the second
    // after it has closed.
    const closing = im.database.currentDb!.close();
    await expect(sync([])).rejects.toThrow('IM database is not open');
    await closing;
    await expect(sync([])).rejects.toThrow('IM database is not open');
  });
});

describe('the first sync', () => {
  const OLDEST_TEXT = 'Nice to meet you';
  // All numbers have three digits, so the IDs are already in the order that `sort()` gives, which
  // a later test relies on.
  const chatIds = range(101, 112).map((number) => `quon-${number}`);
  /** 12 chats with 200 messages each. */
  const chats = chatIds.map((channelId) => {
    // The chat ID is part of `clientMsgNo`, so that message 1 of one chat isn't taken for message
    // 1 of another. Only message 1 has the searched text, so a hit shows that the far end of a
    // history is indexed.
    const messages = range(1, 200).map((seq) =>
      syncedMessage(seq, {
        channelId,
        clientMsgNo: `${channelId}-${seq}`,
        payloadJson: text(seq === 1 ? OLDEST_TEXT : 'How are you?'),
      }),
    );
    return conversation([], { channelId, messages, lastMsgSeq: 200, mute: true });
  });

  /** Closes the app right after the sync, before the histories of all chats are stored. */
  async function syncAndRestart(): Promise<void> {
    await sync(chats);
    await im.database.closeImDatabase();
    await im.database.openImDatabase();
  }

  it('delivers all chats in one update, with their mute settings', async () => {
    const listed = vi.fn();
    im.events.conversationsRefreshed.add('list', (items) => listed(items.length));
    await sync(chats);
    // One call with 12 items, as opposed to 12 calls with one item each.
    expect(listed.mock.calls).toEqual([[12]]);
    const stored = await im.conversations.getAll();
    expect(stored.filter(({ channel }) => channel.mute)).toHaveLength(12);
  });

  it('notifies the app only of each chat’s last message, not of the whole history', async () => {
    const announced = vi.fn();
    im.events.newMessages.add('app', (messages) => announced(messages.map(({ messageSeq }) => messageSeq)));
    await sync(chats);
    // A single notification with 12 messages, each of them number 200 of its chat.
    expect(announced.mock.calls).toEqual([[Array(12).fill(200)]]);
  });

  it('isn’t repeated if the app restarts while chat histories are being stored', async () => {
    await syncAndRestart();
    await sync([]);
    // Skips the first request and takes the key of the second, which was built from the reopened
    // database.
    const [, [secondSyncKey]] = im.api.syncConversations.mock.calls as [[string], [string]];
    const afterMessage200 = chatIds.map((channelId) => `${channelId}:1:200`);
    // Sorted because the order of the chats within the key doesn't matter.
    expect(secondSyncKey.split('|').sort()).toEqual(afterMessage200);
  });

  it('stores complete chats, even if the app restarts immediately afterwards', async () => {
    await syncAndRestart();
    const { messages } = await im.messages.syncChannelMessages({ channelId: chatIds[0]! }, { size: 200 });
    expect(messages.map(({ messageSeq }) => messageSeq)).toEqual(range(1, 200));
    // Without this check, messages fetched from the server could hide a gap in the local history.
    expect(im.api.syncChannelMessages).not.toHaveBeenCalled();
  });

  it('makes all messages searchable, even if the app restarts immediately afterwards', async () => {
    await syncAndRestart();
    // One hit per chat, its oldest message.
    expect(await im.messages.search(OLDEST_TEXT)).toHaveLength(12);
  });

  it('doesn’t delay the first search results until all chat histories are stored', async () => {
    await syncAndRestart();
    // Each reading of the clock adds one second. The database then stores only one history per call.
    let now = 0;
    vi.spyOn(performance, 'now').mockImplementation(() => (now += 1000));
    const hitCounts: number[] = [];
    const hits = await im.messages.search(OLDEST_TEXT, (firstHits) => hitCounts.push(firstHits.length));
    // The callback gets the hit from the one history stored by then, and the final result has the
    // hits of all 12 chats.
    expect([...hitCounts, hits.length]).toEqual([1, 12]);
  });
});

it('marking a conversation as read a second time doesn’t notify the app again', async () => {
  await im.messages.onRecv([liveMessage(1)]);
  // Drops the notifications about the new message, so that only those of the two calls below
  // remain.
  events = [];
  await im.conversations.updateRedDot(annsChat);
  await im.conversations.updateRedDot(annsChat);
  expect(events).toEqual(['unread: 0']);
});

it('marking all conversations as read a second time doesn’t notify the app again', async () => {
  const cleared = vi.fn();
  im.events.allConversationsCleared.add('test', cleared);
  await im.messages.onRecv([liveMessage(1)]);
  await im.conversations.clearAllUnread();
  // Nothing is unread any more, so the database reports no change and the listener isn't called.
  await im.conversations.clearAllUnread();
  expect(cleared).toHaveBeenCalledOnce();
});

it('deleting a conversation a second time doesn’t notify the app again', async () => {
  const deleted = vi.fn();
  im.events.conversationDeleted.add('test', deleted);
  await im.messages.onRecv([liveMessage(1)]);
  await im.conversations.deleteConversation(annsChat);
  await im.conversations.deleteConversation(annsChat);
  // Only the first call finds a conversation to remove. The listener gets the key that was passed
  // in.
  expect(deleted.mock.calls).toEqual([[annsChat]]);
});
