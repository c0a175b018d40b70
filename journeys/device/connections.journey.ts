/*
 * Checks the network functions of `window.device` in a browser page against real local servers.
 * The socket tests give a server to `openDevice` as `im`, and its port to the page as an argument,
 * because functions run by `evaluate` can't see variables of the test. The test of dead
 * connections needs control over single HTTP connections, so it wraps `files` in a host of its
 * own.
 */
import * as net from 'node:net';
import { describe, expect, it } from 'vitest';
import { listen, startHost } from '../../host/hostForTests';
import { newPhone } from '../support/phone';
import { buildDevicePage, waitForDevice } from './openDevicePage';

const { files, openDevice } = buildDevicePage();

describe('a socket', () => {
  // Each row holds a title, the server's reaction to the bytes it receives, and the first event
  // that the page must report.
  it.each<[result: string, respond: (socket: net.Socket, bytes: Buffer) => void, event: string]>([
    ['transfers bytes in both directions', (socket, bytes) => socket.write(bytes), 'data: hello'],
    ['reports that the server has closed the connection', (socket) => socket.end(), 'end'],
    [
      'reports that the server has reset the connection',
      (socket) => socket.resetAndDestroy(),
      'Error: Connection reset',
    ],
  ])('%s', async (_, respond, event) => {
    const im = await listen(
      net.createServer((socket) => socket.on('data', (bytes: Buffer) => respond(socket, bytes))),
    );
    const { page } = await openDevice({ im });
    const firstEvent = await page.evaluate(async (port) => {
      const socket = await window.device.openSocket('127.0.0.1', port);
      const received = new Promise<string>((resolve) => {
        // A promise settles once, so only the first event counts, even if more follow.
        socket.listen({
          data: (chunk) => resolve(`data: ${new TextDecoder().decode(chunk)}`),
          end: () => resolve('end'),
          error: (error) => resolve(String(error)),
        });
      });
      await socket.write(new TextEncoder().encode('hello'));
      return received;
    }, im.port);
    expect(firstEvent).toBe(event);
  });

  it('fails to open if the server refuses the connection', async () => {
    const im = { host: '127.0.0.1', port: 1, tls: false };
    const { page } = await openDevice({ im });
    const opening = page.evaluate(() => window.device.openSocket('127.0.0.1', 1));
    await expect(opening).rejects.toThrow('Connection refused');
  });
});

it('dropDeadConnections keeps requests from hanging on a connection that has silently died', async () => {
  const connections = new Set<net.Socket>();
  let deadConnections = new Set<net.Socket>();
  const host = await startHost({}, (request, response) => {
    connections.add(request.socket);
    // Leaving a request unanswered keeps its connection open, so the browser gets no sign that it
    // is dead.
    if (deadConnections.has(request.socket)) return;
    if (request.method === 'HEAD') response.end();
    else files(request, response);
  });
  const { page } = await newPhone({ address: `http://${host}/device.html` });
  await waitForDevice(page);
  const sendRequestsOverAllConnections = () =>
    page.evaluate(() => {
      // Without this limit, a request on a dead connection would hang instead of failing.
      const signal = AbortSignal.timeout(10_000);
      const load = () => fetch('/device.html', { cache: 'no-store', signal }).then(({ ok }) => ok);
      // Browsers open up to six HTTP/1.1 connections per host, so six parallel requests can occupy
      // all of them.
      return Promise.all(Array.from({ length: 6 }, load));
    });
  await sendRequestsOverAllConnections();
  // Copy the set, because connections that are opened later are added to `connections` but must be
  // answered.
  deadConnections = new Set(connections);
  await page.evaluate(() => window.device.dropDeadConnections());
  expect(await sendRequestsOverAllConnections()).toEqual(Array(6).fill(true));
});

it('networkKinds returns “none” while the device is offline', async () => {
  const { page } = await openDevice();
  const networkKinds = () => page.evaluate(() => window.device.networkKinds());
  expect(await networkKinds()).toEqual(['other']);
  await page.context().setOffline(true);
  expect(await networkKinds()).toEqual(['none']);
});
