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

const HOUR = 3_600_000;

const lines: WebSocket[] = [];
/** Where lines end that open while the phone is without signal. */
let tunnel = '';

vi.stubGlobal(
  'WebSocket',
  class extends WebSocket {
    constructor(address: string) {
      // So do the oldest browsers that the app runs in.
      if (!/^wss?:/.test(address)) throw new SyntaxError(`The URL '${address}' is invalid.`);
      super(tunnel || address);
      lines.push(this);
      // A browser's ends nothing when nobody listens to its failure.
      this.on('error', () => {});
    }
  },
);

it('carries answers and refusals whole, and words its own failures as callers expect', async () => {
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
  const nobody = createClient(Login, openGateway('http://127.0.0.1:1'));
  const failure = (call: Promise<unknown>) =>
    call.then(
      () => 'no failure',
      ({ code, rawMessage }: ConnectError) => [code, rawMessage],
    );

  const { now } = Date;
  const wrong = vi.spyOn(Date, 'now').mockImplementation(() => now() + 6 * HOUR);
  expect((await client.getPublicKey({})).value).toBe('公钥');
  expect(Math.abs(serverNow() - now())).toBeLessThan(HOUR);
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
  expect(await failure(nobody.getPublicKey({}))).toEqual([Code.Unavailable, 'Error connecting to the host']);
});

it('has no words for users when whoever answered is no server of ours', async () => {
  const stranger = createServer().on('stream', (stream) => {
    stream.respond({ ':status': 200, 'content-type': 'application/grpc' }, { waitForTrailers: true });
    stream.on('wantTrailers', () => stream.sendTrailers({ 'grpc-status': '0' }));
    stream.end(encodeEnvelope(0, Buffer.from('Welcome to this hotel!')));
  });
  const host = await startHost({ gateway: await listen(stranger) });
  const client = createClient(Login, openGateway(`http://${host}`));
  await expect(client.getPublicKey({})).rejects.toMatchObject({ rawMessage: '' });
});

it('gives up one call that a slow server leaves waiting, and no other', async () => {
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
  const patient = client.getPublicKey({});
  await expect(client.getPublicKey({}, { timeoutMs: 200 })).rejects.toThrow('Deadline exceeded');
  const again = client.getPublicKey({});
  expect(await patient).toMatchObject({ value: 'here' });
  expect(await again).toMatchObject({ value: 'here' });
});

it('finds another line when the last one has died without a word, after a long silence at once', async () => {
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
    for (const line of lines) line.send = () => {};
  };
  expect(await ask()).toBe('here');
  loseNetwork();
  const patient = ask(10_000);
  expect([await ask(), await ask(10_000)]).toEqual(['Deadline exceeded', 'here']);
  // Its caller tries again, on the new line.
  expect(await patient).toBe('Error connecting to the host');

  loseNetwork();
  expect(await ask()).toBe('Deadline exceeded');
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 60 * 60_000 });
  onTestFinished(() => void vi.useRealTimers());
  expect(await ask()).toBe('here');
});

it('finds another line when one never opened because the phone was out of signal', async () => {
  const answers = connectNodeAdapter({
    routes: ({ service }) => service(Login, { getPublicKey: () => ({ value: 'here' }) }),
  });
  const host = await startHost({ gateway: await listen(createServer(answers)) });
  const client = createClient(Login, openGateway(`http://${host}`));
  const nobody = await listen(createTcpServer());
  tunnel = `ws://${authority(nobody)}`;
  const given = client.getPublicKey({}, { timeoutMs: 300 });
  const patient = client.getPublicKey({}, { timeoutMs: 10_000 });
  await expect(given).rejects.toThrow('Deadline exceeded');
  tunnel = '';
  await expect(patient).rejects.toThrow('Error connecting to the host');
  expect(await client.getPublicKey({}, { timeoutMs: 1000 })).toMatchObject({ value: 'here' });
});
