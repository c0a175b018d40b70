export const ConnectionStatus = {
  lost: 0,
  connected: 1,
  /** The server ended the session, for example because the account has logged in on another device. */
  kicked: 2,
  syncing: 3,
  connecting: 4,
  offline: 5,
  synced: 6,
} as const;
export type ConnectionStatus = (typeof ConnectionStatus)[keyof typeof ConnectionStatus];

export interface ConnectionInfo {
  /** The id of the server node at the other end of the connection. */
  nodeId: string;
}
