import { once } from 'node:events';
import { createServer } from 'node:http2';
import * as net from 'node:net';
import { expect, it, onTestFinished, vi } from 'vitest';
import { describeFailure } from './failures';
import { GatewayConnection, gatewayTimes } from './GatewayConnection';
import { listen } from './hostForTests';

it('renews an old connection without cutting off the calls on it', async () => {
  const server = createServer((_, response) => setTimeout(() => response.end(), 50));
  const sessions = vi.fn();
  server.on('session', sessions);
  const gateway = new GatewayConnection(await listen(server));
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());

  const first = gateway.startCall({ ':path': '/' });
  await once(server, 'stream');
  vi.setSystemTime(Date.now() + gatewayTimes.lifetime + 1);
  const second = gateway.startCall({ ':path': '/' });
  const answers = await Promise.all([once(first, 'response'), once(second, 'response')]);

  expect(answers.map(([headers]) => headers[':status'])).toEqual([200, 200]);
  expect(sessions).toHaveBeenCalledTimes(2);
  gateway.close();
});

it('gives up on a server that accepts and never answers', async () => {
  const silent = await listen(net.createServer());
  const gateway = new GatewayConnection({ ...silent, tls: true }, { ...gatewayTimes, connect: 30 });
  const error = await once(gateway.startCall({}), 'response').catch((reason) => reason);
  expect(describeFailure(error)).toBe('Timed out waiting for connection');
});
