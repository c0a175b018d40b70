import { once } from 'node:events';
import type { RequestListener, Server } from 'node:http';
import type { AddressInfo, Server as TcpServer } from 'node:net';
import { onTestFinished } from 'vitest';
import { createHost } from './createHost';
import { readSettings, type Upstream } from './settings';

/** Starts a server on a free local port and stops it at the end of the test. */
export async function listen(server: TcpServer | Server): Promise<Upstream> {
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  onTestFinished(() => {
    if ('closeAllConnections' in server) server.closeAllConnections();
    server.close();
  });
  return { host: '127.0.0.1', port: (server.address() as AddressInfo).port, tls: false };
}

/** Starts a host that connects to the given servers, and returns its address. */
export async function startHost(
  servers: { gateway?: Upstream; im?: Upstream; store?: Upstream },
  serveApp: RequestListener = (_, response) => response.end('the app'),
): Promise<string> {
  const { host, port } = await listen(createHost({ ...readSettings({}), ...servers }, serveApp));
  return `${host}:${port}`;
}
