import type { IncomingHttpHeaders, OutgoingHttpHeaders } from 'node:http2';
import type { WebSocket } from 'ws';
import { describeFailure } from './failures';
import { trailerFrame, uncompressed } from './frames';
import type { GatewayConnection } from './GatewayConnection';

const DEADLINE_EXCEEDED = 4;
const UNAVAILABLE = 14;

/** In bytes: the length of a call's number. */
const NUMBER = 4;

/**
 * Carries a page's gRPC-Web calls to the gateway as gRPC, and the answers back; messages pass through unread.
 * All calls share one WebSocket, because every request of its own would cost the page two milliseconds more.
 * The page sends [number of the call, path and headers as a line of JSON, message] and gets [the same number,
 * message and trailers]. The number alone gives a call up.
 */
export function proxyCalls(page: WebSocket, gateway: GatewayConnection): void {
  const calls = new Map<string, AbortController>();
  page.on('message', async (data: Buffer) => {
    const number = data.subarray(0, NUMBER);
    const key = number.toString('hex');
    if (data.length <= NUMBER) {
      calls.get(key)?.abort();
      return;
    }
    const call = new AbortController();
    calls.set(key, call);
    const answer = await ask(gateway, data.subarray(NUMBER), call.signal)
      .then(translateReply)
      .catch(failedReply);
    calls.delete(key);
    page.send(Buffer.concat([number, answer]));
  });
  page.on('close', () => {
    for (const call of calls.values()) call.abort();
  });
}

interface Reply {
  headers: IncomingHttpHeaders;
  frames: Buffer;
  trailers?: IncomingHttpHeaders;
}

async function ask(gateway: GatewayConnection, question: Buffer, givenUp: AbortSignal): Promise<Reply> {
  const endOfHead = question.indexOf('\n');
  const { path, headers } = JSON.parse(question.toString('utf8', 0, endOfHead));
  const limit = readTimeout(headers['grpc-timeout']);
  const deadline = limit === undefined ? undefined : AbortSignal.timeout(limit);
  const stream = gateway.startCall(callHeaders(path, headers), {
    signal: deadline ? AbortSignal.any([givenUp, deadline]) : givenUp,
  });
  return new Promise((resolve, reject) => {
    let received: IncomingHttpHeaders = {};
    let trailers: IncomingHttpHeaders | undefined;
    const chunks: Buffer[] = [];
    stream.on('response', (headers) => {
      received = headers;
    });
    stream.on('data', (chunk: Buffer) => chunks.push(chunk));
    stream.on('trailers', (headers) => {
      trailers = headers;
    });
    stream.on('error', (error) =>
      reject(deadline?.aborted ? new CallFailure(DEADLINE_EXCEEDED, 'Deadline exceeded') : error),
    );
    const answer = () => resolve({ headers: received, trailers, frames: Buffer.concat(chunks) });
    // A whole answer needs no wait until both sides have closed the stream.
    stream.on('end', () => trailers && answer());
    stream.on('close', answer);
    stream.end(question.subarray(endOfHead + 1));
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

function callHeaders(path: string, headers: Record<string, string>): OutgoingHttpHeaders {
  const { 'x-grpc-web': _, 'x-user-agent': client, ...metadata } = headers;
  return {
    ...metadata,
    ':method': 'POST',
    ':path': path,
    'content-type': 'application/grpc+proto',
    'grpc-accept-encoding': 'gzip,identity',
    'user-agent': client,
    te: 'trailers',
  };
}

/** Eight digits at most and a unit: "10000m" is ten seconds. */
function readTimeout(text: unknown): number | undefined {
  const [, amount, unit] = String(text).match(/^(\d{1,8})([HMSmun])$/) ?? [];
  return amount ? Math.ceil(Number(amount) * unitsInMs[unit as keyof typeof unitsInMs]) : undefined;
}

const unitsInMs = { H: 3_600_000, M: 60_000, S: 1000, m: 1, u: 0.001, n: 0.000001 };

function translateReply({ headers, frames, trailers }: Reply): Buffer {
  // A call that fails at once has its status among the headers and no trailers.
  const status = trailers ?? headers;
  if (status['grpc-status'] !== undefined) {
    // By its date phones learn how wrong their clocks are.
    return Buffer.concat([
      ...uncompressed(frames),
      trailerFrame({ ...(headers.date && { date: headers.date }), ...status }),
    ]);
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
    'grpc-message': encodeURIComponent(failure.message.toWellFormed()),
  });
}
