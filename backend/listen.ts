import type { AddressInfo, Server } from 'node:net';
import type { Address } from './settings';

export interface Listener {
  port: number;
  close(): Promise<void>;
}

/** Resolves with the port that the server listens on. For port 0, the system chooses a free one. */
export function listen(server: Server, { host, port }: Address): Promise<number> {
  return new Promise((resolve, reject) => {
    server.once('error', reject);
    server.listen(port, host, () => resolve((server.address() as AddressInfo).port));
  });
}
