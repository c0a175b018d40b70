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
  page.on('message', (data: Buffer, isBinary) => {
    if (isBinary) received.push(data);
    else texts.push(data.toString());
  });
  return { page, texts, received };
}

describe('tunnelConnection', () => {
  it('forwards data in both directions and reports how many bytes were sent', async () => {
    const echo = await listen(net.createServer((socket) => socket.pipe(socket)));
    const { page, texts, received } = await openTunnel(echo);
    await once(page, 'message');
    expect(texts).toEqual(['0']);
    const packet = Buffer.alloc(1_000_000, 7);
    page.send(packet);
    page.send(Buffer.from('!'));
    await expect.poll(() => Buffer.concat(received).length).toBe(1_000_001);
    expect(Buffer.concat(received).equals(Buffer.concat([packet, Buffer.from('!')]))).toBe(true);
    expect(texts).toEqual(['0', '1000000', '1000001']);
  });

  it('distinguishes connections that were refused, closed or lost', async () => {
    const ending = await listen(net.createServer((socket) => socket.end('bye')));
    const breaking = await listen(
      net.createServer((socket) => setTimeout(() => socket.resetAndDestroy(), 20)),
    );
    const outcomes = [];
    for (const server of [{ ...ending, port: 1 }, ending, breaking]) {
      const { page, received } = await openTunnel(server);
      const [code, reason] = await once(page, 'close');
      outcomes.push([code, reason.toString(), Buffer.concat(received).toString()]);
    }
    expect(outcomes).toEqual([
      [4000, 'Connection refused', ''],
      [1000, '', 'bye'],
      [4000, 'Connection reset', ''],
    ]);
  });

  it('pauses a server that sends faster than the page reads', async () => {
    const chunk = Buffer.alloc(65_536);
    const chunks = 512;
    let sender: net.Socket | undefined;
    const server = await listen(
      net.createServer((socket) => {
        sender = socket;
        for (let sent = 0; sent < chunks; sent++) socket.write(chunk);
        socket.end();
      }),
    );
    const { page, received } = await openTunnel(server);
    await once(page, 'message');
    page.pause();
    let unsent: number | undefined;
    const hasPaused = () => {
      const before = unsent;
      unsent = sender?.writableLength;
      return unsent !== undefined && unsent === before;
    };
    await vi.waitUntil(hasPaused, { interval: 250, timeout: 10_000 });
    expect(unsent).toBeGreaterThan(0);
    page.resume();
    await once(page, 'close');
    expect(Buffer.concat(received)).toHaveLength(chunks * chunk.length);
  }, 20_000);

  it('delivers what the page has sent before it closed', async () => {
    const receivedText = new Promise<string>((resolve) => {
      listen(
        net.createServer((socket) => {
          let text = '';
          socket.on('data', (chunk) => {
            text += chunk;
          });
          socket.on('end', () => resolve(text));
        }),
      ).then(async (server) => {
        const { page } = await openTunnel(server);
        await once(page, 'message');
        page.send(Buffer.from('last words'));
        page.close();
      });
    });
    expect(await receivedText).toBe('last words');
  });

  it('connects only to the server in the settings', async () => {
    const im = await listen(net.createServer());
    const other = await listen(net.createServer());
    const host = await startHost({ im });
    const page = new WebSocket(`ws://${host}/tcp?to=${authority(other)}`);
    const [error] = await once(page, 'error');
    expect(error.message).toContain('403');
  });
});
