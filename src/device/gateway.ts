import { Code, ConnectError, type Transport } from '@connectrpc/connect';
import { createGrpcWebTransport } from '@connectrpc/connect-web';
import { CallSocket } from './CallSocket';
import { syncServerClockSince } from './serverClock';

/** Creates the transport for API calls. The app's host forwards the calls to the gateway as gRPC. */
export function createGatewayTransport(hostUrl = ''): Transport {
  const socket = new CallSocket(`${hostUrl}/rpc`);
  const transport = createGrpcWebTransport({
    baseUrl: '/',
    fetch: (path, { headers, body, signal } = {}) =>
      socket.call(String(path), headers as Headers, body as Uint8Array, signal),
  });
  return {
    async unary(...call) {
      const requestedAt = Date.now();
      const response = await transport.unary(...call).catch(translateError);
      syncServerClockSince(requestedAt, response.trailer.get('date') ?? '');
      return response;
    },
    stream: (...call) => transport.stream(...call).catch(translateError),
  };
}

/** Replaces the transport's own error messages with those that the app expects. */
function translateError(error: unknown): never {
  const failure = ConnectError.from(error);
  const text = messageFor(failure);
  throw text === undefined ? error : new ConnectError(text, failure.code, undefined, undefined, failure);
}

function messageFor({ code, rawMessage, metadata }: ConnectError): string | undefined {
  // Callers use this message to distinguish a timeout on the phone from one on the server.
  if (code === Code.DeadlineExceeded && rawMessage === 'the operation timed out') return 'Deadline exceeded';
  // The response can't be decoded. It may be the login page of a public Wi-Fi network, for example. Remove the
  // technical message, so that the user sees a general one.
  const isUnreadable = unreadableCodes.includes(code) && !metadata.has('grpc-status');
  return isUnreadable && !rawMessage.startsWith('HTTP') ? '' : undefined;
}

const unreadableCodes = [Code.Unknown, Code.InvalidArgument, Code.Internal];
