import { mkdtempSync, rmSync } from 'node:fs';
import { type AddressInfo, createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { startServers } from './servers';

export interface TestServers {
  app: string;
  gateway: string;
  /** The URL of the object store, which also serves the test controls. */
  store: string;
  /** Calls one of the back end's test controls, for example `control('ban', { userId, kind: 'account' })`. */
  control(name: string, parameters: object): Promise<void>;
  stop(): void;
}

/**
 * Starts a simulated back end and a host for tests and benchmarks, on free ports and with new data. They stop
 * with this process at the latest.
 */
export async function startTestServers(): Promise<TestServers> {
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
  const stop = () => {
    servers.stop();
    rmSync(data, { recursive: true, force: true });
  };
  process.once('exit', stop);
  const storeUrl = `http://127.0.0.1:${store}`;
  return {
    app: `http://localhost:${port}`,
    gateway: `http://127.0.0.1:${gateway}`,
    store: storeUrl,
    async control(name, parameters) {
      const body = JSON.stringify(parameters);
      const response = await fetch(`${storeUrl}/control/${name}`, { method: 'POST', body });
      if (!response.ok) throw new Error(`${name}: ${await response.text()}`);
    },
    stop,
  };
}

async function freePorts(count: number): Promise<number[]> {
  const servers = Array.from({ length: count }, () => createServer().listen(0, '127.0.0.1'));
  await Promise.all(servers.map((server) => new Promise((resolve) => server.once('listening', resolve))));
  const ports = servers.map((server) => (server.address() as AddressInfo).port);
  await Promise.all(servers.map((server) => new Promise((resolve) => server.close(resolve))));
  return ports;
}
