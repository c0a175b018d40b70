/**
 * How the app talks to the back end. Every API function (`FeedPost.likePost`, `User.getHomepage`) is one line
 * around `callApi`: the method, the request, and what is special about it. Here is what they have in common:
 * an argument that can't be meant makes no call; a broken connection is retried;
 * a reply that a page shows at once when it opens is cached; a refusal is shown to the user here and nowhere
 * else. Callers get the reply, or undefined when there is none; methods that answer nothing give true or false.
 */
import type { DescMessage, DescMethodUnary, MessageInitShape, MessageShape } from '@bufbuild/protobuf';
import { type Empty, EmptySchema } from '@bufbuild/protobuf/wkt';
import { Code, ConnectError as RpcStatusError } from '@connectrpc/connect';
import { buildCallOptions } from './buildCallOptions';
import { apiEnvironment } from './environment';
import { messageToJsonMap } from './protoJson';
import {
  isRefusal,
  isTimeout,
  isUnanswered,
  recordCall,
  recordReply,
  reportRpcError,
} from './reportRpcError';
import { runWithRetry } from './runWithRetry';
import { throttle } from './throttle';

export interface ApiCallOptions<Reply> {
  /** False makes no call and answers like a failed one. */
  guard?: boolean;
  /** For what many ask for at once: see `throttle`. */
  throttle?: true;
  /**
   * Caches the reply under this key, for the page that opens next, until the server says that there is no such thing, or
   * none for this user.
   */
  cache?: string;
  /** Which replies are worth caching; without it all are. */
  cacheIf?: (reply: Reply) => boolean;
  /** Keeps a value of the reply beyond the call. */
  onReply?: (reply: Reply) => void;
  /** Sends no headers: a login through another service must not carry an older session. */
  bare?: boolean;
  /** Failures that the caller deals with himself, by their exact message. */
  expected?: Record<string, () => void>;
  /**
   * Hears of a refusal, but not of a server that was never reached: what was typed is at fault. The code tells what
   * is wrong in itself from what only can't be done now.
   */
  onRefused?: (code: Code) => void;
  /** What follows when no answer comes. By default a broken connection is tried again, and then the call has failed. */
  unanswered?: Unanswered;
  /** A refusal is what the caller wants to know, and no news to the user. */
  silent?: boolean;
  /** In place of a message to the user: what he asks for doesn't exist, or no longer. */
  onMissing?: () => void;
}

/** Without an answer nobody knows whether the call went through. */
export type Unanswered =
  /** There was one attempt, and there is no other. */
  | 'fail without retry'
  /** It sets a state, so saying it once more does no harm and tells. */
  | 'retry after timeout'
  /** The caller says it until he is answered: it is an error to him, and no news to the user. */
  | 'throw'
  /** The same for what must happen once: after one attempt the caller looks for it before he calls again. */
  | 'throw without retry';

const withdrawals = new Set([Code.NotFound, Code.PermissionDenied]);

/** The user has waited ten seconds already. */
const LAST_TIMEOUT = 5000;

type ApiResult<Output extends DescMessage> =
  MessageShape<Output> extends Empty ? boolean : MessageShape<Output> | undefined;

/** One that is a function is built anew for each attempt. */
type RequestOf<Input extends DescMessage> = MessageInitShape<Input> | (() => MessageInitShape<Input>);

const answersNothing = ({ output }: DescMethodUnary) => output.typeName === EmptySchema.typeName;

export async function callApi<Input extends DescMessage, Output extends DescMessage>(
  method: DescMethodUnary<Input, Output>,
  request: RequestOf<Input>,
  options: ApiCallOptions<MessageShape<Output>> = {},
): Promise<ApiResult<Output>> {
  if (isReadingCache) return readCached(method.output, options.cache) as Promise<ApiResult<Output>>;
  const call = async () => {
    const reply = options.guard === false ? undefined : await performCall(method, request, options);
    return (answersNothing(method) ? reply !== undefined : reply) as ApiResult<Output>;
  };
  return options.throttle ? throttle(method, call) : call();
}

/** The reply, or nothing: then whoever can do something about it has been told. */
async function performCall<Input extends DescMessage, Output extends DescMessage>(
  method: DescMethodUnary<Input, Output>,
  request: RequestOf<Input>,
  options: ApiCallOptions<MessageShape<Output>>,
): Promise<MessageShape<Output> | undefined> {
  const { session } = apiEnvironment();
  const { token } = session;
  recordCall();
  let reply: MessageShape<Output>;
  try {
    reply = await send(method, request, options);
  } catch (error) {
    if (!(error instanceof RpcStatusError)) throw error;
    if (!isUnanswered(error)) recordReply();
    // Of one that outlived its session the next user hears nothing, and his own doesn't end for it.
    if (session.token === token) tellFailure(error, options, answersNothing(method));
    else if (throwsUnanswered(options)) throw error;
    return undefined;
  }
  recordReply();
  // A reply that outlived its session must leave nothing of the old account to the next one.
  if (session.token === token) cacheReply(method.output, reply, options);
  return reply;
}

async function send<Input extends DescMessage, Output extends DescMessage>(
  method: DescMethodUnary<Input, Output>,
  request: RequestOf<Input>,
  { bare, unanswered }: ApiCallOptions<MessageShape<Output>>,
): Promise<MessageShape<Output>> {
  const { transport, session } = apiEnvironment();
  const { userId } = session;
  const attempt = async (timeout?: number) => {
    // The next user of the phone says nothing for the last one.
    if (userId && session.userId !== userId) throw new RpcStatusError('Its user has left', Code.Canceled);
    const { headers, timeoutMs } = buildCallOptions();
    const input = typeof request === 'function' ? request() : request;
    const sent = bare ? undefined : headers;
    return (await transport.unary(method, undefined, timeout ?? timeoutMs, sent, input)).message;
  };
  if (unanswered === 'fail without retry' || unanswered === 'throw without retry') return attempt();
  return runWithRetry(() => attempt()).catch((error) => {
    if (unanswered === 'retry after timeout' && isTimeout(error))
      return runWithRetry(() => attempt(LAST_TIMEOUT));
    throw error;
  });
}

/** Whether the caller deals himself with a call that wasn't answered. */
const throwsUnanswered = ({ unanswered }: { unanswered?: Unanswered }) =>
  unanswered === 'throw' || unanswered === 'throw without retry';

/** To the one who can do something about it: the caller or the user. */
function tellFailure<Reply>(error: RpcStatusError, options: ApiCallOptions<Reply>, isChange: boolean): void {
  const { unanswered, cache, expected = {}, onMissing, onRefused, silent } = options;
  if (throwsUnanswered(options) && isUnanswered(error)) {
    if (error.code === Code.Unauthenticated) reportRpcError(error);
    throw error;
  }
  const isMissing = error.code === Code.NotFound;
  if (cache && withdrawals.has(error.code)) apiEnvironment().cache.remove(cache);
  if (isMissing && onMissing) onMissing();
  else if (Object.hasOwn(expected, error.rawMessage)) expected[error.rawMessage]!();
  else if (!silent) reportRpcError(error, isAwaited(unanswered, isChange));
  if (isRefusal(error)) onRefused?.(error.code);
}

/** The user has done something, perhaps a while ago, and counts on it. All else pages ask for, and ask again by themselves. */
const isAwaited = (unanswered: Unanswered | undefined, isChange: boolean): boolean =>
  unanswered === 'throw' ? isChange : unanswered !== undefined && unanswered !== 'fail without retry';

let isReadingCache = false;

/**
 * What the phone kept of the last answer to the same question, for a page that opens: makes no call.
 * `cachedReply(() => SnsRelation.getFollower(0))`
 */
export function cachedReply<Reply>(call: () => Promise<Reply>): Promise<Reply | undefined> {
  isReadingCache = true;
  try {
    return call();
  } finally {
    isReadingCache = false;
  }
}

async function readCached(schema: DescMessage, key: string | undefined) {
  const reply = key && (await apiEnvironment().cache.readMessage(key, schema));
  if (reply) cachedReplies.add(reply);
  return reply || undefined;
}

const cachedReplies = new WeakSet<object>();

/** Such a reply may be stale: what is known otherwise goes before it. */
export const isFromCache = (reply: object): boolean => cachedReplies.has(reply);

function cacheReply<Output extends DescMessage>(
  schema: Output,
  reply: MessageShape<Output>,
  { cache, cacheIf, onReply }: ApiCallOptions<MessageShape<Output>>,
): void {
  if (cache && (!cacheIf || cacheIf(reply))) {
    // Its times are relative to now.
    const cached = { ...messageToJsonMap(schema, reply), keptAt: Date.now() };
    apiEnvironment().cache.cacheReplyJson(cache, cached);
  }
  onReply?.(reply);
}
