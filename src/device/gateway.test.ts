import { createServer } from 'node:http2';
import { createServer as createTcpServer } from 'node:net';
import { Code, ConnectError, createClient } from '@connectrpc/connect';
import { encodeEnvelope } from '@connectrpc/connect/protocol';
import { connectNodeAdapter } from '@connectrpc/connect-node';
import { expect, it, onTestFinished, vi } from 'vitest';
import { WebSocket } from 'ws';
import { Login } from '@/api/schema/gen/user/v1/user_pb';
import { listen, startHost } from '../../host/hostForTests';
import { authority } from '../../host/settings';
import { openGateway } from './gateway';
import { serverNow } from './serverClock';

const HOUR_MS = 3_600_000;

const sockets: WebSocket[] = [];
/** If set, new sockets connect to this server, which never answers. */
let silentServer = '';

vi.stubGlobal(
  'WebSocket',
  class extends WebSocket {
    constructor(address: string) {
      // Older versions of Chrome do the same.
      if (!/^wss?:/.test(address)) throw new SyntaxError(`The URL '${address}' is invalid.`);
      super(silentServer || address);
      sockets.push(this);
      // Without a listener, an error would end the Node process. Browsers ignore it.
      this.on('error', () => {});
    }
  },
);

it('the gateway transport returns replies, and errors with the code of their cause', async () => {
  const answers = connectNodeAdapter({
    routes: ({ service }) =>
      service(Login, {
        getPublicKey: () => ({ value: '公钥' }),
        loginByPwd: () => {
          throw new ConnectError('密码错误，请重新输入', Code.InvalidArgument);
        },
        loginBySms: () => new Promise(() => {}),
      }),
  });
  const host = await startHost({ gateway: await listen(createServer(answers)) });
  vi.stubGlobal('location', { href: `http://${host}/` });
  const client = createClient(Login, openGateway());
  const offline = createClient(Login, openGateway('http://127.0.0.1:1'));
  const failure = (call: Promise<unknown>) =>
    call.then(
      () => 'no failure',
      ({ code, rawMessage }: ConnectError) => [code, rawMessage],
    );

  const { now } = Date;
  const wrong = vi.spyOn(Date, 'now').mockImplementation(() => now() + 6 * HOUR_MS);
  expect((await client.getPublicKey({})).value).toBe('公钥');
  expect(Math.abs(serverNow() - now())).toBeLessThan(HOUR_MS);
  wrong.mockRestore();
  expect(await failure(client.loginByPwd({}))).toEqual([Code.InvalidArgument, '密码错误，请重新输入']);
  expect(await failure(client.loginBySms({}, { timeoutMs: 100 }))).toEqual([
    Code.DeadlineExceeded,
    'Deadline exceeded',
  ]);
  expect(await failure(client.loginBySms({}, { signal: AbortSignal.timeout(50) }))).toEqual([
    Code.Canceled,
    expect.any(String),
  ]);
  expect(await failure(offline.getPublicKey({}))).toEqual([Code.Unavailable, 'Error connecting to the host']);
});

it('the gateway transport hides the message of an error that comes from another server', async () => {
  const otherServer = createServer().on('stream', (stream) => {
    stream.respond({ ':status': 200, 'content-type': 'application/grpc' }, { waitForTrailers: true });
    stream.on('wantTrailers', () => stream.sendTrailers({ 'grpc-status': '0' }));
    stream.end(encodeEnvelope(0, Buffer.from('Welcome to this hotel!')));
  });
  const host = await startHost({ gateway: await listen(otherServer) });
  const client = createClient(Login, openGateway(`http://${host}`));
  await expect(client.getPublicKey({})).rejects.toMatchObject({ rawMessage: '' });
});

it('a call that times out on a slow server leaves the other calls running', async () => {
  let pause = 0;
  const getPublicKey = async () => {
    await new Promise((resolve) => setTimeout(resolve, pause));
    return { value: 'here' };
  };
  const answers = connectNodeAdapter({ routes: ({ service }) => service(Login, { getPublicKey }) });
  const host = await startHost({ gateway: await listen(createServer(answers)) });
  const client = createClient(Login, openGateway(`http://${host}`));
  await client.getPublicKey({});
  pause = 500;
  const pending = client.getPublicKey({});
  await expect(client.getPublicKey({}, { timeoutMs: 200 })).rejects.toThrow('Deadline exceeded');
  const again = client.getPublicKey({});
  expect(await pending).toMatchObject({ value: 'here' });
  expect(await again).toMatchObject({ value: 'here' });
});

it('CallSocket reconnects when its connection has died silently, and immediately if it was idle for long', async () => {
  const answers = connectNodeAdapter({
    routes: ({ service }) => service(Login, { getPublicKey: () => ({ value: 'here' }) }),
  });
  const host = await startHost({ gateway: await listen(createServer(answers)) });
  const client = createClient(Login, openGateway(`http://${host}`));
  const ask = (timeoutMs = 300) =>
    client.getPublicKey({}, { timeoutMs }).then(
      ({ value }) => value,
      ({ rawMessage }: ConnectError) => rawMessage,
    );
  const loseNetwork = () => {
    for (const socket of sockets) socket.send = () => {};
  };
  expect(await ask()).toBe('here');
  loseNetwork();
  const pending = ask(10_000);
  expect([await ask(), await ask(10_000)]).toEqual(['Deadline exceeded', 'here']);
  // The caller can retry on the new connection.
  expect(await pending).toBe('Error connecting to the host');

  loseNetwork();
  expect(await ask()).toBe('Deadline exceeded');
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 60 * 60_000 });
  onTestFinished(() => void vi.useRealTimers());
  expect(await ask()).toBe('here');
});

it('CallSocket reconnects when a connection that was opened without a signal never opens', async () => {
  const answers = connectNodeAdapter({
    routes: ({ service }) => service(Login, { getPublicKey: () => ({ value: 'here' }) }),
  });
  const host = await startHost({ gateway: await listen(createServer(answers)) });
  const client = createClient(Login, openGateway(`http://${host}`));
  const silent = await listen(createTcpServer());
  silentServer = `ws://${authority(silent)}`;
  const cancelled = client.getPublicKey({}, { timeoutMs: 300 });
  const pending = client.getPublicKey({}, { timeoutMs: 10_000 });
  await expect(cancelled).rejects.toThrow('Deadline exceeded');
  silentServer = '';
  await expect(pending).rejects.toThrow('Error connecting to the host');
  expect(await client.getPublicKey({}, { timeoutMs: 1000 })).toMatchObject({ value: 'here' });
});
