import type { ImOptions } from '../ImOptions';
import type { ImPorts } from '../ports';
import type { ImDatabase } from '../store/ImDatabase';
import type { MessageRecord } from '../store/records';
import type { ImApi } from './ImApi';
import type { ImEvents } from './ImEvents';

/** What the managers share. */
export interface ManagerContext {
  ports: Pick<ImPorts, 'clock' | 'log' | 'randomBytes' | 'networkKinds' | 'preferences'>;
  options(): ImOptions;
  database: ImDatabase;
  events: ImEvents;
  api: ImApi;
  connection(): ConnectionPort;
}

/** What the managers need of the connection. */
export interface ConnectionPort {
  readonly generation: number;
  isSessionReady(): boolean;
  notifyStatus(status: number): void;
  enqueueSend(message: MessageRecord): void;
  cancelSends(isUnwanted: (message: MessageRecord) => boolean): void;
}
