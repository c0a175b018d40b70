import { createServer } from 'node:http2';
import { createServer as createTcpServer } from 'node:net';
import { type Client, Code, ConnectError, createClient, type ServiceImpl } from '@connectrpc/connect';
import { encodeEnvelope } from '@connectrpc/connect/protocol';
import { connectNodeAdapter } from '@connectrpc/connect-node';
import { describe, expect, it, onTestFinished, vi } from 'vitest';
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
    constructor(url: string) {
      // Reject relative URLs, as older versions of Chrome do.
      if (!/^wss?:/.test(url)) throw new SyntaxError(`The URL '${url}' is invalid.`);
      super(silentServer || url);
      sockets.push(this);
      // Without a listener, an error would end the Node process. Browsers ignore it.
      this.on('error', () => {});
    }
  },
);

/** Starts a gateway with these methods and a host in front of it. Returns the host's URL. */
async function startGateway(methods: Partial<ServiceImpl<typeof Login>>): Promise<string> {
  const answer = connectNodeAdapter({ routes: ({ service }) => service(Login, methods) });
  return `http://${await startHost({ gateway: await listen(createServer(answer)) })}`;
}

const connect = (hostUrl: string): Client<typeof Login> => createClient(Login, openGateway(hostUrl));

describe('the gateway transport', () => {
  it('connects to the host from which the page was loaded', async () => {
    const hostUrl = await startGateway({ getPublicKey: () => ({ value: '公钥' }) });
    vi.stubGlobal('location', { href: `${hostUrl}/` });
    expect(await createClient(Login, openGateway()).getPublicKey({})).toMatchObject({ value: '公钥' });
  });

  it('uses the server’s time if the phone’s clock is wrong', async () => {
    const client = connect(await startGateway({ getPublicKey: () => ({}) }));
    const { now } = Date;
    const wrongClock = vi.spyOn(Date, 'now').mockImplementation(() => now() + 6 * HOUR_MS);
    onTestFinished(() => wrongClock.mockRestore());
    await client.getPublicKey({});
    expect(Math.abs(serverNow() - now())).toBeLessThan(HOUR_MS);
  });

  it('passes on the server’s error code and message', async () => {
    const client = connect(
      await startGateway({
        loginByPwd: () => {
          throw new ConnectError('密码错误，请重新输入', Code.InvalidArgument);
        },
      }),
    );
    await expect(client.loginByPwd({})).rejects.toMatchObject({
      code: Code.InvalidArgument,
      rawMessage: '密码错误，请重新输入',
    });
  });

  it('rejects a call that gets no reply in time with the error "Deadline exceeded"', async () => {
    const client = connect(await startGateway({ getPublicKey: () => new Promise(() => {}) }));
    await expect(client.getPublicKey({}, { timeoutMs: 100 })).rejects.toMatchObject({
      code: Code.DeadlineExceeded,
      rawMessage: 'Deadline exceeded',
    });
  });

  it('rejects an aborted call with the code "Canceled"', async () => {
    const client = connect(await startGateway({ getPublicKey: () => new Promise(() => {}) }));
    const call = client.getPublicKey({}, { signal: AbortSignal.timeout(50) });
    await expect(call).rejects.toMatchObject({ code: Code.Canceled });
  });

  it('reports an unreachable host as a connection error', async () => {
    await expect(connect('http://127.0.0.1:1').getPublicKey({})).rejects.toMatchObject({
      code: Code.Unavailable,
      rawMessage: 'Error connecting to the host',
    });
  });

  it('doesn’t mistake a Wi-Fi login page for the server’s reply', async () => {
    const otherServer = createServer().on('stream', (stream) => {
      stream.respond({ ':status': 200, 'content-type': 'application/grpc' }, { waitForTrailers: true });
      stream.on('wantTrailers', () => stream.sendTrailers({ 'grpc-status': '0' }));
      stream.end(encodeEnvelope(0, Buffer.from('Welcome to this hotel!')));
    });
    const host = await startHost({ gateway: await listen(otherServer) });
    await expect(connect(`http://${host}`).getPublicKey({})).rejects.toMatchObject({ rawMessage: '' });
  });
});

describe('CallSocket', () => {
  const connectToServer = async () =>
    connect(await startGateway({ getPublicKey: () => ({ value: 'here' }) }));

  /** Makes all open connections drop data silently, like a phone that has changed its network. */
  function loseNetwork(): void {
    for (const socket of sockets) Object.assign(socket, { send: () => {}, onmessage: null });
  }

  function passAnHour(): void {
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + HOUR_MS });
    onTestFinished(() => void vi.useRealTimers());
  }

  /**
   * Enough for a call on a new connection. A call that has to wait until the app detects a dead connection takes
   * more than 2 seconds.
   */
  const IMMEDIATELY = { timeoutMs: 1500 };

  it('keeps slow calls running when another call times out', async () => {
    let delayMs = 0;
    const client = connect(
      await startGateway({
        async getPublicKey() {
          await new Promise((resolve) => setTimeout(resolve, delayMs));
          return { value: 'here' };
        },
      }),
    );
    await client.getPublicKey({});
    // When a call times out, the app cancels it, and closes the connection if no data arrives within two
    // seconds. Here the connection stays open, because the app's host confirms the cancellation.
    delayMs = 2500;
    const earlierCall = client.getPublicKey({});
    await expect(client.getPublicKey({}, { timeoutMs: 200 })).rejects.toThrow('Deadline exceeded');
    const laterCall = client.getPublicKey({});
    expect(await earlierCall).toMatchObject({ value: 'here' });
    expect(await laterCall).toMatchObject({ value: 'here' });
  });

  it('reconnects if a call times out on a dead connection', async () => {
    const client = await connectToServer();
    await client.getPublicKey({});
    loseNetwork();
    const pendingCall = client.getPublicKey({}, { timeoutMs: 10_000 });
    // When the dead connection is closed, its other pending calls fail at once, so that their callers can
    // retry.
    const pendingFailure = expect(pendingCall).rejects.toThrow('Error connecting to the host');
    await expect(client.getPublicKey({}, { timeoutMs: 300 })).rejects.toThrow('Deadline exceeded');
    expect(await client.getPublicKey({}, { timeoutMs: 10_000 })).toMatchObject({ value: 'here' });
    await pendingFailure;
  });

  it('reconnects if a call times out on a connection that has delivered other replies since', async () => {
    const client = connect(
      await startGateway({ getPublicKey: () => new Promise(() => {}), checkRiskByPhone: () => ({}) }),
    );
    const pendingCall = client.getPublicKey({}, { timeoutMs: 500 });
    await client.checkRiskByPhone({});
    loseNetwork();
    await expect(pendingCall).rejects.toThrow('Deadline exceeded');
    await client.checkRiskByPhone({}, { timeoutMs: 4000 });
  });

  it('reconnects before a call if the connection was idle for an hour', async () => {
    const client = await connectToServer();
    await client.getPublicKey({});
    loseNetwork();
    passAnHour();
    expect(await client.getPublicKey({}, IMMEDIATELY)).toMatchObject({ value: 'here' });
  });

  it('reconnects before a call if the last call timed out an hour ago', async () => {
    const client = await connectToServer();
    await client.getPublicKey({});
    loseNetwork();
    await expect(client.getPublicKey({}, { timeoutMs: 300 })).rejects.toThrow('Deadline exceeded');
    passAnHour();
    expect(await client.getPublicKey({}, IMMEDIATELY)).toMatchObject({ value: 'here' });
  });

  it('tries a new connection if the first attempt gets no answer', async () => {
    const client = await connectToServer();
    silentServer = `ws://${authority(await listen(createTcpServer()))}`;
    onTestFinished(() => {
      silentServer = '';
    });
    const pendingCall = client.getPublicKey({}, { timeoutMs: 10_000 });
    const pendingFailure = expect(pendingCall).rejects.toThrow('Error connecting to the host');
    await expect(client.getPublicKey({}, { timeoutMs: 300 })).rejects.toThrow('Deadline exceeded');
    silentServer = '';
    await pendingFailure;
    expect(await client.getPublicKey({}, IMMEDIATELY)).toMatchObject({ value: 'here' });
  });
});
