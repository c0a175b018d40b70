import * as net from 'node:net';
import * as tls from 'node:tls';
import type { WebSocket } from 'ws';
import { describeFailure } from './describeFailure';
import type { Upstream } from './settings';

/** The WebSocket's close code if the TCP connection has failed. The close reason describes the error. */
const CONNECTION_FAILED = 4000;
const MAX_BUFFERED_BYTES = 4 * 1024 * 1024;
/** After the page has closed the WebSocket, the remaining data has this long to reach the server. */
const LINGER_MS = 5000;

/**
 * Connects a page's WebSocket to a server over TCP. Binary messages contain the data. Text messages tell the
 * page how many of its bytes have been sent in total: "0" when the connection is open, and the new sum after
 * each write.
 */
export function tunnelConnection(page: WebSocket, server: Upstream): void {
  const { host, port } = server;
  const connection = server.tls ? tls.connect({ host, port, servername: host }) : net.connect({ host, port });
  let sentBytes = 0;
  const reportSent = () => page.send(String(sentBytes));
  connection.setNoDelay(true);
  connection.once(server.tls ? 'secureConnect' : 'connect', reportSent);
  connection.on('data', (chunk) => {
    connection.pause();
    page.send(chunk, () => connection.resume());
  });
  connection.on('end', () => page.close(1000));
  connection.on('error', (error) => page.close(CONNECTION_FAILED, describeFailure(error).slice(0, 100)));

  page.on('message', (bytes: Buffer) => {
    connection.write(bytes, (error) => {
      if (error) return;
      sentBytes += bytes.length;
      reportSent();
    });
    // Closes the connection instead of pausing the WebSocket, because a paused WebSocket doesn't report that
    // the page has closed it.
    if (connection.writableLength > MAX_BUFFERED_BYTES)
      page.close(CONNECTION_FAILED, 'The page sends faster than the server reads');
  });
  page.on('close', () => {
    connection.setTimeout(LINGER_MS, () => connection.destroy());
    connection.destroySoon();
  });
}
