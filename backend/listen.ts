import type { AddressInfo, Server } from 'node:net';
import type { Address } from './settings';

export interface Listener {
  port: number;
  close(): Promise<void>;
}

/** Resolves with the port, which matters when 0 asked for any free one. */
export function listen(server: Server, { host, port }: Address): Promise<number> {
  return new Promise((resolve, reject) => {
    server.once('error', reject);
    server.listen(port, host, () => resolve((server.address() as AddressInfo).port));
  });
}
