/*
 * Tests when GatewayConnection replaces or gives up its HTTP/2 session, against real servers in
 * the same process. One test moves the clock past the maximum age during a call; the other lets a
 * connection attempt run out of time.
 */
import { once } from 'node:events';
import { createServer, type ServerHttp2Session } from 'node:http2';
import * as net from 'node:net';
import { expect, it, onTestFinished, vi } from 'vitest';
import { describeFailure } from './describeFailure';
import { GatewayConnection, gatewayTimeouts } from './GatewayConnection';
import { listen } from './hostForTests';

it('an old gateway connection is replaced, but closes only after its running calls have finished', async () => {
  const server = createServer((_, response) => setTimeout(() => response.end(), 50));
  const sessions: ServerHttp2Session[] = [];
  server.on('session', (session) => sessions.push(session));
  const gateway = new GatewayConnection(await listen(server));
  // Only Date is faked, which decides the connection's age. The server's delay of 50 ms and the
  // network still need real timers.
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(() => {
    vi.useRealTimers();
  });

  const first = gateway.startCall({ ':path': '/' });
  // The first call must have reached the server before the clock moves, so that the old session
  // closes with a call still running.
  await once(server, 'stream');
  // The age must exceed the maximum, so exactly maxAgeMs would still reuse the session.
  vi.setSystemTime(Date.now() + gatewayTimeouts.maxAgeMs + 1);
  const second = gateway.startCall({ ':path': '/' });
  const answers = await Promise.all([once(first, 'response'), once(second, 'response')]);

  expect(answers.map(([headers]) => headers[':status'])).toEqual([200, 200]);
  expect(sessions).toHaveLength(2);
  await expect.poll(() => sessions.map(({ destroyed }) => destroyed)).toEqual([true, false]);
  gateway.close();
});

it('a call fails with a timeout if the gateway accepts the connection but never responds', async () => {
  const silent = await listen(net.createServer());
  // With TLS, an accepted TCP connection isn't enough: the handshake gets no answer, so the
  // session never connects and is destroyed after 30 ms.
  const gateway = new GatewayConnection({ ...silent, tls: true }, { ...gatewayTimeouts, connectMs: 30 });
  const error = await once(gateway.startCall({}), 'response').catch((reason) => reason);
  expect(describeFailure(error)).toBe('Timed out waiting for connection');
});
