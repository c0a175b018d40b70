import * as net from 'node:net';
import * as tls from 'node:tls';
import type { WebSocket } from 'ws';
import { describeFailure } from './failures';
import type { Upstream } from './settings';

/** Close code of a WebSocket whose TCP connection failed; the reason says how. */
const FAILED = 4000;
const MAX_UNSENT = 4 * 1024 * 1024;
/** What a page wrote before it closed may still leave, for so long. */
const LINGER_MS = 5000;

/**
 * Makes a page's WebSocket one TCP connection to the server. Binary messages are the bytes. Text messages
 * tell the page how many of its bytes have left for the network: "0" once the connection is open, then the
 * sum after every write.
 */
export function tunnelConnection(page: WebSocket, server: Upstream): void {
  const { host, port } = server;
  const connection = server.tls ? tls.connect({ host, port, servername: host }) : net.connect({ host, port });
  let sent = 0;
  const tellSent = () => page.send(String(sent));
  connection.setNoDelay(true);
  connection.once(server.tls ? 'secureConnect' : 'connect', tellSent);
  connection.on('data', (chunk) => {
    connection.pause();
    page.send(chunk, () => connection.resume());
  });
  connection.on('end', () => page.close(1000));
  connection.on('error', (error) => page.close(FAILED, describeFailure(error).slice(0, 100)));

  page.on('message', (bytes: Buffer) => {
    connection.write(bytes, (error) => {
      if (error) return;
      sent += bytes.length;
      tellSent();
    });
    // Pausing the page's side instead would hide from us that the page closes it.
    if (connection.writableLength > MAX_UNSENT) page.close(FAILED, 'Written on without waiting');
  });
  page.on('close', () => {
    connection.setTimeout(LINGER_MS, () => connection.destroy());
    connection.destroySoon();
  });
}
