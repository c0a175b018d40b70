import type { IncomingHttpHeaders, IncomingMessage, ServerResponse } from 'node:http';
import { constants, type IncomingHttpHeaders as Http2Headers, type OutgoingHttpHeaders } from 'node:http2';
import { describeFailure } from './failures';
import { trailerFrame, uncompressed } from './frames';
import type { GatewayConnection } from './GatewayConnection';

const DEADLINE_EXCEEDED = 4;
const UNAVAILABLE = 14;

/**
 * Carries one gRPC-Web call of a page to the gateway as gRPC, and the answer back. Messages pass through
 * unread. The answer leaves in one piece: a page reads a reply in several pieces ten milliseconds later.
 */
export async function carryCall(
  gateway: GatewayConnection,
  method: string,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  const answer = await call(gateway, method, request, response).then(translateReply).catch(failedReply);
  response.writeHead(200, { 'content-type': 'application/grpc-web+proto', 'content-length': answer.length });
  response.end(answer);
}

interface Reply {
  headers: Http2Headers;
  frames: Buffer;
  trailers?: Http2Headers;
}

function call(
  gateway: GatewayConnection,
  method: string,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<Reply> {
  return new Promise((resolve, reject) => {
    const stream = gateway.startCall(callHeaders(method, request.headers));
    const limit = readTimeout(request.headers['grpc-timeout']);
    const outOfTime = () => reject(new CallFailure(DEADLINE_EXCEEDED, 'Deadline exceeded'));
    const deadline = limit ? setTimeout(outOfTime, limit) : undefined;
    let headers: Http2Headers = {};
    let trailers: Http2Headers | undefined;
    const chunks: Buffer[] = [];
    stream.on('response', (received) => {
      headers = received;
    });
    stream.on('data', (chunk: Buffer) => chunks.push(chunk));
    stream.on('trailers', (received) => {
      trailers = received;
    });
    stream.on('error', reject);
    const answer = () => resolve({ headers, trailers, frames: Buffer.concat(chunks) });
    // A whole answer needs no wait until both sides have closed the stream.
    stream.on('end', () => trailers && answer());
    stream.on('close', () => {
      clearTimeout(deadline);
      answer();
    });
    // Answered, out of time or given up by the page: in any case nobody waits for this stream any longer.
    response.once('close', () => stream.close(constants.NGHTTP2_CANCEL));
    request.pipe(stream);
  });
}

class CallFailure extends Error {
  constructor(
    readonly status: number,
    message: string,
  ) {
    super(message);
  }
}

function callHeaders(method: string, headers: IncomingHttpHeaders): OutgoingHttpHeaders {
  const metadata = Object.entries(headers).filter(([name]) => !ofTheBrowser.test(name));
  return {
    ...Object.fromEntries(metadata),
    ':method': 'POST',
    ':path': `/${method}`,
    'content-type': 'application/grpc+proto',
    'grpc-accept-encoding': 'gzip,identity',
    'user-agent': String(headers['x-user-agent']),
    te: 'trailers',
  };
}

/** What a browser adds to a request by itself; everything else is the call's metadata. */
const ofTheBrowser =
  /^(accept.*|cache-control|connection|content-.*|cookie|dnt|host|origin|pragma|priority|referer|sec-.*|transfer-encoding|user-agent|x-grpc-web|x-user-agent)$/;

/** Eight digits at most and a unit: "10000m" is ten seconds. */
function readTimeout(text: string | string[] | undefined): number | undefined {
  const [, amount, unit] = String(text).match(/^(\d{1,8})([HMSmun])$/) ?? [];
  return amount ? Number(amount) * unitsInMs[unit as keyof typeof unitsInMs] : undefined;
}

const unitsInMs = { H: 3_600_000, M: 60_000, S: 1000, m: 1, u: 0.001, n: 0.000001 };

function translateReply({ headers, frames, trailers }: Reply): Buffer {
  // A call that fails at once has its status among the headers and no trailers.
  const status = trailers ?? headers;
  if (status['grpc-status'] !== undefined) {
    return Buffer.concat([...uncompressed(frames), trailerFrame(status)]);
  }
  const isOther = headers[':status'] && !headers['content-type']?.startsWith('application/grpc');
  const reason = isOther
    ? `HTTP ${headers[':status']} from something else than a gateway`
    : 'Connection closed';
  throw new CallFailure(UNAVAILABLE, reason);
}

function failedReply(error: unknown): Buffer {
  const failure = error instanceof CallFailure ? error : new CallFailure(UNAVAILABLE, describeFailure(error));
  return trailerFrame({
    'grpc-status': String(failure.status),
    'grpc-message': encodeURIComponent(failure.message),
  });
}
