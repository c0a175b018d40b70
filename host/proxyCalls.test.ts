/*
 * Puts a real host between a WebSocket client that plays the page and a local HTTP/2 server that
 * plays the gateway, and checks what arrives at either end. A test first starts a gateway with the
 * behavior it needs, then a host that points to it, and then sends calls as raw bytes. Since
 * `call` opens a new page every time, anything that two calls in a test share, such as the gateway
 * connection, lives in the host.
 */
import { once } from 'node:events';
import { constants, createServer, type ServerHttp2Stream } from 'node:http2';
import { connect, createServer as createNetwork, type Socket } from 'node:net';
import { gzipSync } from 'node:zlib';
import { Code } from '@connectrpc/connect';
import { describe, expect, it, onTestFinished } from 'vitest';
import { WebSocket } from 'ws';
import { listen, startHost } from './hostForTests';

/** The gRPC status of a successful call. The `Code` enum contains only errors. */
const OK = 0;

const grpc = { ':status': 200, 'content-type': 'application/grpc+proto' };

/** Starts a gateway that handles all calls in the same way. */
async function startGateway(
  handleCall: (stream: ServerHttp2Stream, headers: Record<string, unknown>) => void,
) {
  const server = createServer();
  // Holds one entry for each connection that the host has opened, so that a test can tell whether
  // calls shared one.
  const sessions = new Set<object>();
  server.on('session', (session) => {
    sessions.add(session);
    // Some tests break connections and streams on purpose. Without a listener here and on the
    // streams, the "error" event would be thrown in the test process.
    session.on('error', () => {});
    onTestFinished(() => session.destroy());
  });
  server.on('stream', (stream, headers) => {
    stream.on('error', () => {});
    handleCall(stream, headers);
  });
  return { sessions, upstream: await listen(server) };
}

function respond(
  stream: ServerHttp2Stream,
  frames: Buffer,
  trailers: Record<string, string> = { 'grpc-status': '0' },
) {
  // Trailers can only be sent after "wantTrailers", which comes once the last data is handed over,
  // and only if `waitForTrailers` is set. Empty `frames` give a successful reply without messages.
  stream.respond(grpc, { waitForTrailers: true });
  stream.on('wantTrailers', () => stream.sendTrailers(trailers));
  stream.end(frames);
}

/**
 * Builds a message by hand instead of using the host's own function, so a mistake there can't
 * cancel itself out. `frame(0, 'question')` is 0, 0, 0, 0, 8 and then the eight letters.
 */
function frame(flags: number, content: Uint8Array): Buffer {
  const head = Buffer.from([flags, 0, 0, 0, 0]);
  head.writeUInt32BE(content.length, 1);
  return Buffer.concat([head, content]);
}

async function openPage(host: string): Promise<WebSocket> {
  // The origin has to match the address. Otherwise the host answers the upgrade with 403, and the
  // page never opens.
  const page = new WebSocket(`ws://${host}/rpc`, { origin: `http://${host}` });
  onTestFinished(() => page.terminate());
  await once(page, 'open');
  return page;
}

/**
 * The number fills only the last of the four id bytes, so it has to stay below 256.
 */
const encodeCall = (number: number, headers: Record<string, string> = {}) =>
  Buffer.concat([
    Buffer.from([0, 0, 0, number]),
    Buffer.from(`${JSON.stringify({ path: '/feed.v1.Post/Get', headers })}\n`),
    frame(0, Buffer.from('question')),
  ]);

/**
 * An id with nothing after it is what the host takes for a cancellation.
 */
const encodeCancellation = (number: number) => Buffer.from([0, 0, 0, number]);

async function call(host: string, headers?: Record<string, string>) {
  const page = await openPage(host);
  // The number can be 1 every time, because the host keeps running calls separately for each page.
  page.send(encodeCall(1, headers));
  const [reply] = await once(page, 'message');
  return parseReply(reply);
}

function parseReply(reply: Buffer) {
  const body = reply.subarray(4);
  let end = 0;
  const messages: Buffer[] = [];
  // Messages have the flag 0 and trailers 0x80, so the loop stops at the trailers. For the message
  // "answer", `start` is 5 and `end` becomes 11, where the trailers' own five-byte header begins.
  while (body[end] === 0) {
    const start = end + 5;
    end = start + body.readUInt32BE(end + 1);
    messages.push(body.subarray(start, end));
  }
  const trailers = new Headers(
    body
      .subarray(end + 5)
      .toString()
      .split('\r\n')
      .filter(Boolean)
      .map((line) => line.split(': ') as [string, string]),
  );
  return {
    number: reply.readUInt32BE(),
    messages,
    status: Number(trailers.get('grpc-status')),
    message: decodeURIComponent(trailers.get('grpc-message') ?? ''),
  };
}

describe('the proxy for API calls', () => {
  it('forwards a call with its headers to the gateway and returns a large reply', async () => {
    let received: Record<string, unknown> = {};
    // Far larger than HTTP/2's default window of 65,535 bytes, so the reply arrives in many chunks
    // that the host has to join.
    const large = Buffer.alloc(5_000_000, 'x');
    const gateway = await startGateway((stream, headers) => {
      received = headers;
      stream.on('data', (question: Buffer) => {
        received.question = question.subarray(5).toString();
      });
      // "end" only fires after all data has been read, so `received.question` is set before the
      // reply goes out.
      stream.on('end', () => respond(stream, frame(0, large)));
    });
    const host = await startHost({ gateway: gateway.upstream });

    const reply = await call(host, { authorization: 'Bearer t', 'x-lng': '0.0', 'x-user-agent': 'phone' });

    expect(received).toMatchObject({
      ':path': '/feed.v1.Post/Get',
      ':authority': `127.0.0.1:${gateway.upstream.port}`,
      authorization: 'Bearer t',
      'x-lng': '0.0',
      'user-agent': 'phone',
      te: 'trailers',
      question: 'question',
    });
    expect(reply.messages[0]?.equals(large)).toBe(true);
    expect(reply.status).toBe(OK);
  });

  it('decompresses the gateway’s replies', async () => {
    // The flag 1 marks a compressed message. If the host passed it on unchanged, `parseReply`
    // would stop at that flag and find no messages.
    const gateway = await startGateway((stream) => respond(stream, frame(1, gzipSync('answer'))));
    const reply = await call(await startHost({ gateway: gateway.upstream }));
    expect(reply.messages.map(String)).toEqual(['answer']);
  });

  interface Failure {
    handleCall: (stream: ServerHttp2Stream) => void;
    status: Code;
    message: RegExp;
  }
  it.each<[problem: string, Failure]>([
    [
      'an error from the gateway',
      {
        handleCall(stream) {
          const error = { 'grpc-status': '3', 'grpc-message': encodeURIComponent('昵称太长') };
          // The reply consists of headers only, so the host has to take the status from them
          // instead of from trailers.
          stream.respond({ ...grpc, ...error }, { endStream: true });
        },
        status: Code.InvalidArgument,
        message: /^昵称太长$/,
      },
    ],
    [
      'a lost connection',
      {
        // Two wordings are accepted: a reset that surfaces as ECONNRESET is reported as
        // "Connection reset", a stream that just closes without a status as "Connection closed".
        handleCall: (stream) => stream.session?.socket.resetAndDestroy(),
        status: Code.Unavailable,
        message: /connection (reset|closed)/i,
      },
    ],
    [
      'a call that the gateway ends',
      {
        handleCall: (stream) => stream.close(constants.NGHTTP2_REFUSED_STREAM),
        status: Code.Unavailable,
        message: /rst_stream/i,
      },
    ],
    [
      'a gateway that shuts down',
      {
        handleCall: (stream) => stream.session?.goaway(constants.NGHTTP2_INTERNAL_ERROR),
        status: Code.Unavailable,
        message: /goaway/i,
      },
    ],
    ['a timeout', { handleCall: () => {}, status: Code.DeadlineExceeded, message: /^Deadline exceeded$/ }],
    [
      'a damaged reply',
      {
        // Read as a header, "g" is the flags and "arba" the length, about 1.6 billion bytes. That
        // goes far beyond the seven bytes received, so the reply is rejected although its trailers
        // report success.
        handleCall: (stream) => respond(stream, Buffer.from('garbage')),
        status: Code.Unavailable,
        message: /damaged/,
      },
    ],
    [
      'a server that isn’t a gateway',
      {
        handleCall(stream) {
          stream.respond({ ':status': 502, 'content-type': 'text/html' });
          stream.end('<h1>Bad gateway</h1>');
        },
        status: Code.Unavailable,
        message: /HTTP 502/,
      },
    ],
  ])('informs the page about %s', async (_, { handleCall, status, message }) => {
    const gateway = await startGateway(handleCall);
    // All rows get this timeout, but only the gateway that never answers should reach it. The
    // others have to fail within 200 ms, or they would report an exceeded deadline instead.
    const result = await call(await startHost({ gateway: gateway.upstream }), { 'grpc-timeout': '200m' });
    expect(result.status).toBe(status);
    expect(result.message).toMatch(message);
  });

  it('connects to a gateway that was down at the first attempt', async () => {
    const { upstream } = await startGateway(() => {});
    const gateway = { ...upstream, port: 1 };
    const host = await startHost({ gateway });
    expect(await call(host)).toMatchObject({ status: Code.Unavailable, message: 'Connection refused' });

    // `startHost` copies the settings only one level deep, so the running host still refers to
    // this object. The second call succeeds only if the port is read again for the new attempt.
    gateway.port = (await startGateway((stream) => respond(stream, Buffer.alloc(0)))).upstream.port;
    expect(await call(host)).toMatchObject({ status: OK });
  });

  it('opens a new connection after a timeout, in case the old one broke without an error', async () => {
    const gateway = await startGateway((stream) => respond(stream, Buffer.alloc(0)));
    const sockets: Socket[] = [];
    const network = createNetwork((near) => {
      const far = connect(gateway.upstream);
      near.pipe(far).pipe(near);
      sockets.push(near, far);
      onTestFinished(() => void far.destroy());
    });
    const host = await startHost({ gateway: await listen(network) });
    const callStatus = async () => (await call(host, { 'grpc-timeout': '200m' })).status;
    expect(await callStatus()).toBe(OK);
    // Stops the relay in both directions but leaves the sockets open, so neither side sees an
    // error or a close. Connections made later get a new, working pair, which the third call
    // needs.
    for (const socket of sockets) socket.unpipe();
    expect(await callStatus()).toBe(Code.DeadlineExceeded);
    expect(await callStatus()).toBe(OK);
  });

  it('sends parallel calls over one connection', async () => {
    // The delay keeps the calls open long enough to overlap. Replies may come in any order, so the
    // test compares the set of their numbers.
    const gateway = await startGateway((stream) => setTimeout(respond, 20, stream, Buffer.alloc(0)));
    const page = await openPage(await startHost({ gateway: gateway.upstream }));
    const replies: ReturnType<typeof parseReply>[] = [];
    page.on('message', (reply: Buffer) => replies.push(parseReply(reply)));
    for (let number = 0; number < 30; number++) page.send(encodeCall(number));
    await expect.poll(() => replies.length).toBe(30);
    expect(new Set(replies.map((reply) => reply.number)).size).toBe(30);
    expect(replies.every((reply) => reply.status === OK)).toBe(true);
    expect(gateway.sessions.size).toBe(1);
  });

  it('cancels a call to the gateway when the page cancels the call or closes', async () => {
    const started: ServerHttp2Stream[] = [];
    const endCodes: number[] = [];
    const gateway = await startGateway((stream) => {
      started.push(stream);
      stream.on('close', () => endCodes.push(stream.rstCode));
    });
    const page = await openPage(await startHost({ gateway: gateway.upstream }));
    page.send(encodeCall(1));
    page.send(encodeCall(2));
    await expect.poll(() => started.length).toBe(2);

    page.send(encodeCancellation(1));
    // Exactly one entry shows that the second call is still running. Closing the page then has to
    // end that one too.
    await expect.poll(() => endCodes).toEqual([constants.NGHTTP2_CANCEL]);
    page.close();
    await expect.poll(() => endCodes).toEqual([constants.NGHTTP2_CANCEL, constants.NGHTTP2_CANCEL]);
  });

  it('confirms a cancellation, so that the page knows that the connection still works', async () => {
    const gateway = await startGateway(() => {});
    const page = await openPage(await startHost({ gateway: gateway.upstream }));
    page.send(encodeCall(1));
    page.send(encodeCancellation(1));
    // The gateway never answers and the call has no timeout, so this message can only result from
    // the cancellation.
    const [confirmation] = await once(page, 'message');
    expect(parseReply(confirmation).number).toBe(1);
  });

  async function startWorkingHost(): Promise<string> {
    const gateway = await startGateway((stream) => respond(stream, Buffer.alloc(0)));
    return startHost({ gateway: gateway.upstream });
  }

  it('reports an error for a malformed call, and still handles the next call', async () => {
    const host = await startWorkingHost();
    const page = await openPage(host);
    // The first two are at most four bytes long, so they count as cancellations of unknown calls
    // and get no reply. In the third, "numb" is the id and the rest isn't JSON, which causes the
    // one reply awaited here.
    for (const malformed of ['', 'abc', 'number and no more']) page.send(malformed);
    const [reply] = await once(page, 'message');
    expect(parseReply(reply)).toMatchObject({ status: Code.Unavailable });
    expect(await call(host)).toMatchObject({ status: OK });
  });

  it('reports an error for a call with an invalid header, and still handles the next call', async () => {
    const host = await startWorkingHost();
    // The lone surrogate survives the trip, because JSON escapes it. `encodeURIComponent` throws
    // on such text, so an error message that quotes the name must be made well-formed before it is
    // returned.
    expect(await call(host, { 'a name \ud800': 'that is none' })).toMatchObject({
      status: Code.Unavailable,
    });
    expect(await call(host)).toMatchObject({ status: OK });
  });

  it('still handles calls after a page has sent invalid WebSocket data', async () => {
    const host = await startWorkingHost();
    const page = new WebSocket(`ws://${host}/rpc`, { origin: `http://${host}` });
    const [{ socket }] = await once(page, 'upgrade');
    // Writes past the WebSocket library straight to the TCP connection. The first byte, "n"
    // (0x6e), sets reserved bits, so the host's side fails with an "error" event that has to be
    // handled there.
    socket.write('no frame');
    await once(page, 'close');
    expect(await call(host)).toMatchObject({ status: OK });
  });
});
