import { Code, ConnectError, type Transport } from '@connectrpc/connect';
import { createGrpcWebTransport } from '@connectrpc/connect-web';
import { CallSocket } from './CallSocket';
import { learnTimeSince } from './serverClock';

/** The way to the back end's gateway: the host carries every call there as gRPC. */
export function openGateway(hostAddress = ''): Transport {
  const line = new CallSocket(`${hostAddress}/rpc`);
  const transport = createGrpcWebTransport({
    baseUrl: '/',
    fetch: (path, { headers, body, signal } = {}) =>
      line.call(String(path), headers as Headers, body as Uint8Array, signal),
  });
  return {
    async unary(...call) {
      const requestedAt = Date.now();
      const answer = await transport.unary(...call).catch(rename);
      learnTimeSince(requestedAt, answer.trailer.get('date') ?? '');
      return answer;
    },
    stream: (...call) => transport.stream(...call).catch(rename),
  };
}

/** Puts the transport's own failures into the words by which the app knows them. */
function rename(error: unknown): never {
  const failure = ConnectError.from(error);
  const words = wordsOf(failure);
  throw words === undefined ? error : new ConnectError(words, failure.code, undefined, undefined, failure);
}

function wordsOf({ code, rawMessage, metadata }: ConnectError): string | undefined {
  // gRPC clients word a call out of time alike, and the app tells it by that from a server's own time-out.
  if (code === Code.DeadlineExceeded && rawMessage === 'the operation timed out') return 'Deadline exceeded';
  // Whatever answered, it was no server of ours: users get no message that isn't written for them.
  const isUnreadable = unreadable.includes(code) && !metadata.has('grpc-status');
  return isUnreadable && !rawMessage.startsWith('HTTP') ? '' : undefined;
}

const unreadable = [Code.Unknown, Code.InvalidArgument, Code.Internal];
