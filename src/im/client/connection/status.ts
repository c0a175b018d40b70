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
