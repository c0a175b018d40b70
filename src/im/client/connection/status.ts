import type { Log } from '../ports';
import { errorType } from './logFailure';

export const ConnectionStatus = {
  lost: 0,
  connected: 1,
  /** The server ended the session, as when the account logs in elsewhere. */
  kicked: 2,
  syncing: 3,
  connecting: 4,
  offline: 5,
  synced: 6,
} as const;

export interface ConnectionInfo {
  /** Of the server's node that holds the connection. */
  nodeId: string;
}

export type StatusListener = (status: number, reasonCode?: number, info?: ConnectionInfo) => void;

/** A listener that fails stops neither the others nor the connection. */
export class StatusListeners {
  private readonly listeners = new Map<string, StatusListener>();

  constructor(private readonly log: Log) {}

  add(key: string, listener: StatusListener): void {
    this.listeners.set(key, listener);
  }

  notify(...event: Parameters<StatusListener>): void {
    for (const listener of [...this.listeners.values()]) {
      try {
        listener(...event);
      } catch (error) {
        this.log.error(`Connection status listener failed: ${errorType(error)}`);
      }
    }
  }
}
