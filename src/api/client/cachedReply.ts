import type { DescMessage, MessageShape } from '@bufbuild/protobuf';
import { apiEnvironment } from './environment';
import { messageToJsonMap } from './protoJson';

/** While this is true, `callApi` returns cached replies instead of sending requests. */
let isReading = false;

export const isReadingCache = (): boolean => isReading;

/**
 * Returns the cached reply of an API call without asking the server, for example `cachedReply(() =>
 * SnsRelation.getFollower(0))`. The function has to call the API before its first `await`.
 */
export function cachedReply<Reply>(call: () => Promise<Reply>): Promise<Reply | undefined> {
  isReading = true;
  try {
    return call();
  } finally {
    isReading = false;
  }
}

const cachedReplies = new WeakSet<object>();

/** Whether a reply comes from the cache. Such a reply must not replace newer data. */
export const isFromCache = (reply: object): boolean => cachedReplies.has(reply);

export async function readReply<Schema extends DescMessage>(
  schema: Schema,
  key: string,
): Promise<MessageShape<Schema> | undefined> {
  const reply = await apiEnvironment().cache.readMessage(key, schema);
  if (reply) cachedReplies.add(reply);
  return reply;
}

export function storeReply<Schema extends DescMessage>(
  schema: Schema,
  key: string,
  reply: MessageShape<Schema>,
): void {
  // Store the time, because relative times such as "3 min ago" must be updated when the reply is read.
  const cached = { ...messageToJsonMap(schema, reply), keptAt: Date.now() };
  apiEnvironment().cache.cacheReplyJson(key, cached);
}
