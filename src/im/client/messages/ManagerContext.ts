/*
 * Bundles the ports, database, events and server calls that the message code shares, and narrows
 * the connection to the few members it uses.
 */
import type { ConnectionStatus } from '../connection/ConnectionStatus';
import type { ImOptions } from '../ImOptions';
import type { ImPorts } from '../ports';
import type { ImDatabase } from '../store/ImDatabase';
import type { MessageRecord } from '../store/records';
import type { ImApi } from './ImApi';
import type { ImEvents } from './ImEvents';

/** The dependencies of `MessageManager`, `ConversationManager` and `ChannelManager`. */
export interface ManagerContext {
  ports: Pick<ImPorts, 'clock' | 'log' | 'randomBytes' | 'networkKinds' | 'preferences'>;
  options(): ImOptions;
  database: ImDatabase;
  events: ImEvents;
  api: ImApi;
  /**
   * Being a function, like `options`, it is evaluated at each use: `FileUploads`, for example,
   * looks up the connection anew on every poll while it waits.
   */
  connection(): ConnectionPort;
}

/** The part of `ConnectionManager` that the other managers need. */
interface ConnectionPort {
  readonly generation: number;
  isSessionReady(): boolean;
  notifyStatus(status: ConnectionStatus): void;
  enqueueSend(message: MessageRecord): void;
  cancelSends(shouldCancel: (message: MessageRecord) => boolean): void;
}
