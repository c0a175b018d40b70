import {
  create,
  type DescMessage,
  type DescMethodUnary,
  type MessageInitShape,
  toBinary,
} from '@bufbuild/protobuf';
import { encodeEnvelope } from '@connectrpc/connect/protocol';
import type { Page } from 'playwright-core';

const NUMBER = 4;
const TRAILERS = 0b10000000;

interface SentCall {
  path: string;
  headers: Record<string, string>;
  message: Buffer;
}

/** Reads what a page sends to the host; nothing when it only gives up a call. */
export function readCall(data: string | Buffer): SentCall | undefined {
  if (data.length <= NUMBER || typeof data === 'string') return;
  const endOfHead = data.indexOf('\n', NUMBER);
  return { ...JSON.parse(data.toString('utf8', NUMBER, endOfHead)), message: data.subarray(endOfHead + 1) };
}

/** Answers the calls of one method on this phone, all others reach the back end. Counts them. */
export async function answerCalls<Output extends DescMessage>(
  page: Page,
  { parent, name, output }: DescMethodUnary<DescMessage, Output>,
  reply: MessageInitShape<Output>,
): Promise<{ count: number }> {
  const answered = { count: 0 };
  const answer = Buffer.concat([
    encodeEnvelope(0, toBinary(output, create(output, reply))),
    encodeEnvelope(TRAILERS, Buffer.from('grpc-status: 0\r\n')),
  ]);
  await page.routeWebSocket('**/rpc', (phone) => {
    const host = phone.connectToServer();
    phone.onMessage((data) => {
      if (readCall(data)?.path !== `/${parent.typeName}/${name}`) return host.send(data);
      answered.count++;
      phone.send(Buffer.concat([(data as Buffer).subarray(0, NUMBER), answer]));
    });
  });
  return answered;
}
