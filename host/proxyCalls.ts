import type { ClientHttp2Stream, IncomingHttpHeaders, OutgoingHttpHeaders } from 'node:http2';
import type { WebSocket } from 'ws';
import { describeFailure } from './describeFailure';
import { decompressFrames, trailerFrame } from './frames';
import type { GatewayConnection } from './GatewayConnection';

const DEADLINE_EXCEEDED = 4;
const UNAVAILABLE = 14;

const CALL_ID_BYTES = 4;

/**
 * Forwards a page's gRPC-Web calls to the gateway as gRPC calls, and returns the replies. Messages aren't
 * parsed. All calls share one WebSocket, because separate HTTP requests would take two milliseconds longer.
 *
 * The page sends [id of the call, path and headers as one line of JSON, message] and receives [id, message,
 * trailers]. An id without anything else cancels the call.
 */
export function proxyCalls(page: WebSocket, gateway: GatewayConnection): void {
  // One for each running call. The keys are the ids as text, because a map compares buffers by identity.
  const cancelers = new Map<string, AbortController>();
  page.on('message', async (data: Buffer) => {
    const id = data.subarray(0, CALL_ID_BYTES);
    const key = id.toString('hex');
    if (data.length <= CALL_ID_BYTES) {
      cancelers.get(key)?.abort();
      return;
    }
    const canceler = new AbortController();
    cancelers.set(key, canceler);
    const reply = await sendCall(gateway, data.subarray(CALL_ID_BYTES), canceler.signal)
      .then(translateReply)
      .catch(errorReply);
    cancelers.delete(key);
    page.send(Buffer.concat([id, reply]));
  });
  page.on('close', () => {
    for (const canceler of cancelers.values()) canceler.abort();
  });
}

interface Reply {
  headers: IncomingHttpHeaders;
  frames: Buffer;
  trailers?: IncomingHttpHeaders;
}

/** The first line of a call from the page, as JSON. */
interface CallHead {
  path: string;
  headers: Record<string, string>;
}

async function sendCall(gateway: GatewayConnection, request: Buffer, canceled: AbortSignal): Promise<Reply> {
  const headerEnd = request.indexOf('\n');
  const { path, headers }: CallHead = JSON.parse(request.toString('utf8', 0, headerEnd));
  const message = request.subarray(headerEnd + 1);
  const timeoutMs = readTimeout(headers['grpc-timeout']);
  const deadline = timeoutMs === undefined ? undefined : AbortSignal.timeout(timeoutMs);
  const signal = deadline ? AbortSignal.any([canceled, deadline]) : canceled;
  try {
    const stream = gateway.startCall(callHeaders(path, headers), { signal });
    stream.end(message);
    return await receiveReply(stream);
  } catch (error) {
    throw deadline?.aborted ? new CallError(DEADLINE_EXCEEDED, 'Deadline exceeded') : error;
  }
}

function receiveReply(stream: ClientHttp2Stream): Promise<Reply> {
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
    stream.on('error', reject);
    const complete = () => resolve({ headers: received, trailers, frames: Buffer.concat(chunks) });
    // The reply is complete once its trailers have arrived, even if the stream isn't closed yet.
    stream.on('end', () => {
      if (trailers) complete();
    });
    stream.on('close', complete);
  });
}

class CallError extends Error {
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

/** Parses gRPC timeouts: up to eight digits and a unit. "10000m" is ten seconds. */
function readTimeout(text: unknown): number | undefined {
  const [, amount, unit] = String(text).match(/^(\d{1,8})([HMSmun])$/) ?? [];
  return amount ? Math.ceil(Number(amount) * unitsInMs[unit as keyof typeof unitsInMs]) : undefined;
}

const unitsInMs = { H: 3_600_000, M: 60_000, S: 1000, m: 1, u: 0.001, n: 0.000001 };

function translateReply({ headers, frames, trailers }: Reply): Buffer {
  // If a call fails immediately, its status is in the headers and there are no trailers.
  const status = trailers ?? headers;
  if (status['grpc-status'] !== undefined) {
    // Include the date, because the app corrects the phone's clock with it.
    return Buffer.concat([
      ...decompressFrames(frames),
      trailerFrame({ ...(headers.date && { date: headers.date }), ...status }),
    ]);
  }
  const isHttpError = headers[':status'] && !headers['content-type']?.startsWith('application/grpc');
  const reason = isHttpError
    ? `HTTP ${headers[':status']} from a server that isn't a gateway`
    : 'Connection closed';
  throw new CallError(UNAVAILABLE, reason);
}

function errorReply(error: unknown): Buffer {
  const failure = error instanceof CallError ? error : new CallError(UNAVAILABLE, describeFailure(error));
  return trailerFrame({
    'grpc-status': String(failure.status),
    'grpc-message': encodeURIComponent(failure.message.toWellFormed()),
  });
}
