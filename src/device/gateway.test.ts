/*
 * Runs real calls through the whole chain: a Connect client, the transport's web socket, a test
 * host and an HTTP/2 gateway. Most tests implement just the method they call and check the reply,
 * the clock or the error that reaches the client. The `WebSocket` stub stays in place for all
 * tests.
 */
import { createServer } from 'node:http2';
import { type Client, Code, ConnectError, createClient, type ServiceImpl } from '@connectrpc/connect';
import { encodeEnvelope } from '@connectrpc/connect/protocol';
import { connectNodeAdapter } from '@connectrpc/connect-node';
import { describe, expect, it, onTestFinished, vi } from 'vitest';
import { WebSocket } from 'ws';
import { Login } from '@/api/schema/gen/user/v1/user_pb';
import { listen, startHost } from '../../host/hostForTests';
import { createGatewayTransport } from './gateway';
import { serverNow } from './serverClock';

const HOUR_MS = 3_600_000;

// The transport has to turn the host's address into an absolute `ws:` URL itself. Passing on
// `/rpc` or an `http:` URL unchanged would throw here.
vi.stubGlobal(
  'WebSocket',
  class extends WebSocket {
    constructor(url: string) {
      // Reject relative URLs, as older versions of Chrome do.
      if (!/^wss?:/.test(url)) throw new SyntaxError(`The URL '${url}' is invalid.`);
      super(url);
      // Without a listener, an error would end the Node process. Browsers ignore it.
      this.on('error', () => {});
    }
  },
);

/** Starts a gateway with these methods and a host in front of it. Returns the host's URL. */
async function startServers(methods: Partial<ServiceImpl<typeof Login>>): Promise<string> {
  // The gateway must be listening before the host starts, because the host is given its address.
  // Methods missing from `methods` are answered with the code `Unimplemented`.
  const gateway = createServer(connectNodeAdapter({ routes: ({ service }) => service(Login, methods) }));
  return `http://${await startHost({ gateway: await listen(gateway) })}`;
}

const clientFor = (hostUrl: string): Client<typeof Login> =>
  createClient(Login, createGatewayTransport(hostUrl));

/**
 * The promise never settles, so a call to this method can end only through the client's timeout or
 * abort signal.
 */
const neverReply = () => new Promise<never>(() => {});

describe('the gateway transport', () => {
  it('connects to the host from which the page was loaded', async () => {
    const hostUrl = await startServers({ getPublicKey: () => ({ value: '公钥' }) });
    // Without an argument, the transport's socket URL is just `/rpc`. Node has no `location`, so
    // the test provides the one from which the host is taken.
    vi.stubGlobal('location', { href: `${hostUrl}/` });
    const client = createClient(Login, createGatewayTransport());
    expect(await client.getPublicKey({})).toMatchObject({ value: '公钥' });
  });

  it('uses the server’s time if the phone’s clock is wrong', async () => {
    const client = clientFor(await startServers({ getPublicKey: () => ({}) }));
    // Keeps the real function before it is replaced. The mock calls it, and would call itself
    // endlessly if it used `Date.now()`.
    const { now } = Date;
    const wrongClock = vi.spyOn(Date, 'now').mockImplementation(() => now() + 6 * HOUR_MS);
    onTestFinished(() => wrongClock.mockRestore());
    await client.getPublicKey({});
    // Without the server's date, the difference would be six hours. The tolerance covers the
    // duration of the call and a date in whole seconds.
    expect(Math.abs(serverNow() - now())).toBeLessThan(HOUR_MS);
  });

  it('passes on the server’s error code and message', async () => {
    const hostUrl = await startServers({
      loginByPwd: () => {
        throw new ConnectError('密码错误，请重新输入', Code.InvalidArgument);
      },
    });
    // `InvalidArgument` can also mean an unreadable reply, whose message is removed. This message
    // survives because the error's metadata contains `grpc-status`.
    await expect(clientFor(hostUrl).loginByPwd({})).rejects.toMatchObject({
      code: Code.InvalidArgument,
      rawMessage: '密码错误，请重新输入',
    });
  });

  it('rejects a call that gets no reply in time with the error "Deadline exceeded"', async () => {
    const client = clientFor(await startServers({ getPublicKey: neverReply }));
    await expect(client.getPublicKey({}, { timeoutMs: 100 })).rejects.toMatchObject({
      code: Code.DeadlineExceeded,
      rawMessage: 'Deadline exceeded',
    });
  });

  it('rejects an aborted call with the code "Canceled"', async () => {
    const client = clientFor(await startServers({ getPublicKey: neverReply }));
    // The signal aborts with a timeout error, but it belongs to the caller, so the result is
    // `Canceled` and not `DeadlineExceeded`.
    const call = client.getPublicKey({}, { signal: AbortSignal.timeout(50) });
    await expect(call).rejects.toMatchObject({ code: Code.Canceled });
  });

  it('reports an unreachable host as a connection error', async () => {
    await expect(clientFor('http://127.0.0.1:1').getPublicKey({})).rejects.toMatchObject({
      code: Code.Unavailable,
      rawMessage: 'Error connecting to the host',
    });
  });

  it('hides the technical error message if a reply can’t be decoded', async () => {
    const otherServer = createServer().on('stream', (stream) => {
      // With `waitForTrailers`, Node emits `wantTrailers` after the last data, and the trailers
      // can be sent only then. Headers, envelope and the final status 0 are all valid, so nothing
      // but decoding the message can fail.
      stream.respond({ ':status': 200, 'content-type': 'application/grpc' }, { waitForTrailers: true });
      stream.on('wantTrailers', () => stream.sendTrailers({ 'grpc-status': '0' }));
      stream.end(encodeEnvelope(0, Buffer.from('This isn’t a protobuf message')));
    });
    const host = await startHost({ gateway: await listen(otherServer) });
    // For errors without a message, the app shows a general text.
    await expect(clientFor(`http://${host}`).getPublicKey({})).rejects.toMatchObject({ rawMessage: '' });
  });
});
