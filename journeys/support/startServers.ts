import { mkdtempSync, rmSync } from 'node:fs';
import type { AddressInfo } from 'node:net';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { TestProject } from 'vitest/node';
import { startServers } from '../../scripts/servers';

declare module 'vitest' {
  interface ProvidedContext {
    appAddress: string;
    /** The back end's object store, which also has the control interface. */
    storeAddress: string;
  }
}

/** One back end and one host for all journeys, on free ports and with data of their own. */
export default async function setUp({ provide }: TestProject): Promise<() => void> {
  const [port, gateway, im, store] = await freePorts(4);
  const data = mkdtempSync(join(tmpdir(), 'quon-data-'));
  const servers = await startServers({
    ...process.env,
    QUON_ADDRESS: '127.0.0.1',
    QUON_PORT: `${port}`,
    QUON_GATEWAY: `127.0.0.1:${gateway}`,
    QUON_IM: `127.0.0.1:${im}`,
    QUON_STORE: `127.0.0.1:${store}`,
    QUON_DATA: data,
  });
  provide('appAddress', `http://localhost:${port}`);
  provide('storeAddress', `http://127.0.0.1:${store}`);
  return () => {
    servers.stop();
    rmSync(data, { recursive: true, force: true });
  };
}

async function freePorts(count: number): Promise<number[]> {
  const servers = Array.from({ length: count }, () => createServer().listen(0, '127.0.0.1'));
  await Promise.all(servers.map((server) => new Promise((resolve) => server.once('listening', resolve))));
  const ports = servers.map((server) => (server.address() as AddressInfo).port);
  await Promise.all(servers.map((server) => new Promise((resolve) => server.close(resolve))));
  return ports;
}
