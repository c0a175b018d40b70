import {
  create,
  type DescMessage,
  type DescMethodUnary,
  type MessageInitShape,
  toBinary,
} from '@bufbuild/protobuf';
import { encodeEnvelope } from '@connectrpc/connect/protocol';
import type { Page } from 'playwright-core';

const CALL_ID_BYTES = 4;
const TRAILERS_FLAG = 0b10000000;

interface RpcRequest {
  path: string;
  headers: Record<string, string>;
  message: Buffer;
}

/** Parses a message to the host's `/rpc` WebSocket. Returns undefined if the message only cancels a call. */
export function parseRpcRequest(data: string | Buffer): RpcRequest | undefined {
  if (data.length <= CALL_ID_BYTES || typeof data === 'string') return;
  const headerEnd = data.indexOf('\n', CALL_ID_BYTES);
  return {
    ...JSON.parse(data.toString('utf8', CALL_ID_BYTES, headerEnd)),
    message: data.subarray(headerEnd + 1),
  };
}

/** Answers the page's calls of one API method with a fake response, and counts them. */
export async function fakeRpcResponse<Output extends DescMessage>(
  page: Page,
  { parent, name, output }: DescMethodUnary<DescMessage, Output>,
  response: MessageInitShape<Output>,
): Promise<{ count: number }> {
  const calls = { count: 0 };
  const encodedResponse = Buffer.concat([
    encodeEnvelope(0, toBinary(output, create(output, response))),
    encodeEnvelope(TRAILERS_FLAG, Buffer.from('grpc-status: 0\r\n')),
  ]);
  await page.routeWebSocket('**/rpc', (socket) => {
    const host = socket.connectToServer();
    socket.onMessage((data) => {
      if (parseRpcRequest(data)?.path !== `/${parent.typeName}/${name}`) return host.send(data);
      calls.count++;
      const callId = (data as Buffer).subarray(0, CALL_ID_BYTES);
      socket.send(Buffer.concat([callId, encodedResponse]));
    });
  });
  return calls;
}
