/*
 * Checks the tunnel between a page's WebSocket and a TCP server by playing both ends: a `ws`
 * client is the page, and a small `net` server is the chat server. Binary messages to the page are
 * collected as data, and text messages as the running total of bytes sent. Both arrays keep
 * growing during a test. The first text, "0", also serves as the signal that the TCP connection is
 * open.
 */
import { once } from 'node:events';
import * as net from 'node:net';
import { describe, expect, it, onTestFinished, vi } from 'vitest';
import { WebSocket } from 'ws';
import { listen, startHost } from './hostForTests';
import { authority, type Upstream } from './settings';

async function openTunnel(im: Upstream): Promise<{ page: WebSocket; texts: string[]; received: Buffer[] }> {
  const host = await startHost({ im });
  const page = new WebSocket(`ws://${host}/tcp?to=${authority(im)}`, { origin: `http://${host}` });
  onTestFinished(() => page.terminate());
  const texts: string[] = [];
  const received: Buffer[] = [];
  // Added right after the WebSocket is created, before it can connect, so the first "0" can't be
  // missed.
  page.on('message', (data: Buffer, isBinary) => {
    if (isBinary) received.push(data);
    else texts.push(data.toString());
  });
  return { page, texts, received };
}

const startServer = (onConnect: (socket: net.Socket) => void) => listen(net.createServer(onConnect));

async function closeEventFor(im: Upstream): Promise<{ code: number; reason: string; received: string }> {
  const { page, received } = await openTunnel(im);
  const [code, reason] = await once(page, 'close');
  return { code, reason: reason.toString(), received: Buffer.concat(received).toString() };
}

describe('the tunnel to the chat server', () => {
  it('forwards data in both directions, and tells the page how many bytes were sent', async () => {
    const echo = await listen(net.createServer((socket) => socket.pipe(socket)));
    const { page, texts, received } = await openTunnel(echo);
    await once(page, 'message');
    expect(texts).toEqual(['0']);
    const packet = Buffer.alloc(1_000_000, 7);
    page.send(packet);
    page.send(Buffer.from('!'));
    // TCP may split or join the echoed data, so the test waits for the total size instead of a
    // number of messages.
    await expect.poll(() => Buffer.concat(received).length).toBe(1_000_001);
    expect(Buffer.concat(received).equals(Buffer.concat([packet, Buffer.from('!')]))).toBe(true);
    // Each message from the page is one write and adds one total: 1,000,000, then 1,000,000 + 1.
    expect(texts).toEqual(['0', '1000000', '1000001']);
  });

  it('closes the WebSocket with an error if the server refuses the connection', async () => {
    // No server uses port 1, so the system refuses the connection.
    const server = { ...(await startServer(() => {})), port: 1 };
    expect(await closeEventFor(server)).toMatchObject({ code: 4000, reason: 'Connection refused' });
  });

  it('closes the WebSocket with an error if the connection is lost', async () => {
    // Sends a reset instead of a normal end, which the tunnel would report as a regular close with
    // code 1000.
    const server = await startServer((socket) => socket.resetAndDestroy());
    expect(await closeEventFor(server)).toMatchObject({ code: 4000, reason: 'Connection reset' });
  });

  it('delivers the server’s last data before it closes the WebSocket', async () => {
    const server = await startServer((socket) => socket.end('bye'));
    expect(await closeEventFor(server)).toEqual({ code: 1000, reason: '', received: 'bye' });
  });

  it('pauses a server that sends faster than the page can read', async () => {
    const chunk = Buffer.alloc(65_536);
    const chunks = 512;
    let sender: net.Socket | undefined;
    const server = await listen(
      net.createServer((socket) => {
        sender = socket;
        // Ignores the result of `write`, so whatever the system doesn't accept stays queued in the
        // socket and is counted by `writableLength`. In total, 512 × 65,536 bytes are 32 MiB.
        for (let sent = 0; sent < chunks; sent++) socket.write(chunk);
        socket.end();
      }),
    );
    const { page, received } = await openTunnel(server);
    await once(page, 'message');
    page.pause();
    let unsent: number | undefined;
    // The server counts as paused when two checks in a row, 250 ms apart, find the same amount of
    // unsent data. The first check has nothing to compare with and can't succeed.
    const hasPaused = () => {
      const before = unsent;
      unsent = sender?.writableLength;
      return unsent !== undefined && unsent === before;
    };
    await vi.waitUntil(hasPaused, { interval: 250, timeout: 10_000 });
    // An amount of 0 would also be stable, but would mean that everything was sent without a
    // pause.
    expect(unsent).toBeGreaterThan(0);
    page.resume();
    await once(page, 'close');
    expect(Buffer.concat(received)).toHaveLength(chunks * chunk.length);
  }, 20_000);

  it('delivers data that the page sent just before closing the connection', async () => {
    // With `allowHalfOpen`, the server's side stays open after the host has ended its side, until
    // the test ends it below.
    const server = net.createServer({ allowHalfOpen: true });
    const { page } = await openTunnel(await listen(server));
    const [socket] = (await once(server, 'connection')) as [net.Socket];
    await once(page, 'message');
    page.send(Buffer.from('last words'));
    page.close();
    // `toArray` returns when the host has ended the connection, so this also checks that the end
    // follows the data.
    expect(Buffer.concat(await socket.toArray()).toString()).toBe('last words');
    socket.end();
  });

  it('refuses connections to other servers', async () => {
    const im = await listen(net.createServer());
    // This server does accept connections, so the failure must come from the host's refusal.
    const other = await listen(net.createServer());
    const host = await startHost({ im });
    const page = new WebSocket(`ws://${host}/tcp?to=${authority(other)}`);
    const [error] = await once(page, 'error');
    expect(error.message).toContain('403');
  });
});
