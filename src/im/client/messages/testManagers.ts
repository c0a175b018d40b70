/*
 * Builds message, conversation and channel managers around one shared context, so that they work
 * on the same database and events. The gateway and the connection are mocks, while the clock is
 * the system's. The caller also gets these shared parts back, so a test can set replies, change
 * state and check calls.
 */
import { vi } from 'vitest';
import { memoryPreferences } from '../connection/testPhone';
import { ImOptions } from '../ImOptions';
import { systemClock } from '../ports';
import { ImDatabase } from '../store/ImDatabase';
import { memoryStores } from '../store/memoryStores';
import type { MessageRecord } from '../store/records';
import { ME } from '../store/testRecords';
import { ChannelManager } from './ChannelManager';
import { ConversationManager } from './ConversationManager';
import type { ImApi } from './ImApi';
import { ImEvents } from './ImEvents';
import type { ManagerContext } from './ManagerContext';
import { MessageManager } from './MessageManager';

/**
 * Starts the managers of one account with an in-memory database, a mocked gateway and a mocked connection.
 */
export async function startManagers() {
  const log = { debug: vi.fn(), error: vi.fn() };
  const account = { options: new ImOptions(ME, 'token') };
  // Looks up `account.options` on each call, so after a test replaces that property, the next call
  // returns the new options.
  const options = () => account.options;
  const preferences = memoryPreferences();
  const database = new ImDatabase(options, memoryStores(), preferences);
  const events = new ImEvents(log);
  // Until a test gives them an implementation, these mocks return undefined instead of a promise.
  const api = {
    syncConversations: vi.fn<ImApi['syncConversations']>(),
    syncChannelMessages: vi.fn<ImApi['syncChannelMessages']>(),
    syncMessageExtras: vi.fn<ImApi['syncMessageExtras']>(),
    uploadAttachment: vi.fn<ImApi['uploadAttachment']>(),
  };
  const connection = {
    generation: 1,
    isSessionReady: vi.fn(() => true),
    notifyStatus: vi.fn(),
    enqueueSend: vi.fn<(m: MessageRecord) => void>(),
    cancelSends: vi.fn(),
  };
  const randomBytes = (length: number) => crypto.getRandomValues(new Uint8Array(length));
  const context: ManagerContext = {
    ports: { clock: systemClock, log, randomBytes, preferences, networkKinds: async () => ['wifi'] },
    options,
    database,
    events,
    api,
    // Returns the same object each time, so a test can change `generation` between calls.
    connection: () => connection,
  };
  // The database has opened before `resumeSending` starts, and both are awaited, so a test begins
  // after they finish.
  await database.openImDatabase();
  const messages = new MessageManager(context);
  await messages.resumeSending();
  return {
    context,
    account,
    database,
    events,
    api,
    connection,
    log,
    messages,
    conversations: new ConversationManager(context),
    channels: new ChannelManager(context),
  };
}
