/**
 * How the app talks to the back end. Every API function (`FeedPost.likePost`, `User.getHomepage`) is one line
 * around `callApi`: the method, the request, and what is special about it. Here is what they have in common:
 * an argument that can't be meant makes no call; a broken connection is retried;
 * a reply that a page shows at once when it opens is cached; a refusal is shown to the user here and nowhere
 * else. Callers get the reply, or undefined when there is none; methods that answer nothing give true or false.
 */
import {
  create,
  type DescMessage,
  type DescMethodUnary,
  type MessageInitShape,
  type MessageShape,
} from '@bufbuild/protobuf';
import { type Empty, EmptySchema } from '@bufbuild/protobuf/wkt';
import { Code, ConnectError as RpcStatusError } from '@connectrpc/connect';
import { buildCallOptions } from './buildCallOptions';
import { apiEnvironment } from './environment';
import { messageToJsonMap } from './protoJson';
import { isRefusal, isTimeout, isUnanswered, noteAnswer, noteCall, reportRpcError } from './reportRpcError';
import { runWithRetry } from './runWithRetry';

export interface ApiCallOptions<Reply> {
  /** False makes no call and answers like a failed one. */
  guard?: boolean;
  /**
   * Lets one call of this method start per 3 s. The others share one that starts then, so that nobody misses what has
   * changed meanwhile.
   */
  throttle?: true;
  /** Caches the reply under this key, for the page that opens next, until the server says that there is no such thing. */
  cache?: string;
  /** Which replies are worth caching; without it all are. */
  cacheIf?: (reply: Reply) => boolean;
  /** Keeps a value of the reply beyond the call. */
  onReply?: (reply: Reply) => void;
  /** Makes a single attempt. */
  once?: boolean;
  /** Sends no headers: a login through another service must not carry an older session. */
  bare?: boolean;
  /** Failures that the caller deals with himself, by their exact message. */
  expected?: Record<string, () => void>;
  /**
   * Hears of a refusal, but not of a server that was never reached: what was typed is at fault. The code tells what
   * is wrong in itself from what only can't be done now.
   */
  onRefused?: (code: Code) => void;
  /**
   * Without an answer in time nobody knows whether the call went through. It sets a state, so saying it once more does
   * no harm and tells.
   */
  findOut?: true;
  /** For what can't be said again, as a code that is taken once: without an answer this looks whether it went through. */
  wentThrough?: () => Promise<boolean | undefined>;
  /** A refusal is what the caller wants to know, and no news to the user. */
  silent?: boolean;
  /**
   * The caller says it until he is answered: a server that gave no answer is an error to him, and no news to the user.
   */
  insist?: boolean;
  /** In place of a message to the user: what he asks for doesn't exist, or no longer. */
  onMissing?: () => void;
}

/** For what must happen once: whoever gets no answer looks for it before he calls again. */
export const onlyOnce = { once: true, insist: true } as const;

/** The user has waited ten seconds already. */
const LAST_TIMEOUT = 5000;

type Answer<Output extends DescMessage> =
  MessageShape<Output> extends Empty ? boolean : MessageShape<Output> | undefined;

/** A request that is a function is built anew for each attempt. */
export async function callApi<Input extends DescMessage, Output extends DescMessage>(
  method: DescMethodUnary<Input, Output>,
  request: MessageInitShape<Input> | (() => MessageInitShape<Input>),
  options: ApiCallOptions<MessageShape<Output>> = {},
): Promise<Answer<Output>> {
  const answersNothing = method.output.typeName === EmptySchema.typeName;
  const failed = (answersNothing ? false : undefined) as Answer<Output>;
  const { session, transport } = apiEnvironment();
  if (asksCache) return readKept(method.output, options.cache) as Promise<Answer<Output>>;
  const { token } = session;
  if (options.guard === false) return failed;
  if (options.throttle && !mayStart(method, token)) {
    const askLater = () => callApi(method, request, options);
    return callOnTrailingEdge(method, askLater) as Promise<typeof failed>;
  }

  const attempt = async (timeout?: number) => {
    const { headers, timeoutMs } = buildCallOptions();
    const input = typeof request === 'function' ? request() : request;
    const sent = options.bare ? undefined : headers;
    return (await transport.unary(method, undefined, timeout ?? timeoutMs, sent, input)).message;
  };

  noteCall();
  let reply: MessageShape<Output>;
  try {
    const { once, findOut, wentThrough } = options;
    reply = await (once || wentThrough ? attempt() : runWithRetry(() => attempt())).catch(async (error) => {
      if (findOut && isTimeout(error)) return runWithRetry(() => attempt(LAST_TIMEOUT));
      if (wentThrough && isUnanswered(error) && (await wentThrough())) return create(method.output);
      throw error;
    });
  } catch (error) {
    if (!(error instanceof RpcStatusError)) throw error;
    if (options.insist && isUnanswered(error)) {
      if (error.code === Code.Unauthenticated) reportRpcError(error);
      throw error;
    }
    if (error.code === Code.NotFound && options.cache) apiEnvironment().cache.remove(options.cache);
    if (error.code === Code.NotFound && options.onMissing) options.onMissing();
    else if (options.expected && Object.hasOwn(options.expected, error.rawMessage))
      options.expected[error.rawMessage]!();
    else if (!options.silent) reportRpcError(error, isAwaited(options, answersNothing));
    if (isRefusal(error)) options.onRefused?.(error.code);
    return failed;
  }
  noteAnswer();
  // A reply that outlived its session must leave nothing of the old account to the next one.
  if (session.token === token) keep(method.output, reply, options);
  return (answersNothing ? true : reply) as Answer<Output>;
}

/** The user has done something, perhaps a while ago, and counts on it. All else pages ask for, and ask again by themselves. */
function isAwaited<Reply>(
  { findOut, wentThrough, insist, once }: ApiCallOptions<Reply>,
  answersNothing: boolean,
): boolean {
  return Boolean(findOut || wentThrough || (insist && (once || answersNothing)));
}

let asksCache = false;

/**
 * What the phone kept of the last answer to the same question, for a page that opens: makes no call.
 * `keptReply(() => SnsRelation.getFollower(0))`
 */
export function keptReply<Reply>(ask: () => Promise<Reply>): Promise<Reply | undefined> {
  asksCache = true;
  try {
    return ask();
  } finally {
    asksCache = false;
  }
}

async function readKept(schema: DescMessage, key: string | undefined) {
  const reply = key && (await apiEnvironment().cache.readMessage(key, schema));
  if (reply) keptReplies.add(reply);
  return reply || undefined;
}

const keptReplies = new WeakSet<object>();

/** Such a reply may be stale: what is known otherwise goes before it. */
export const wasKept = (reply: object): boolean => keptReplies.has(reply);

function keep<Output extends DescMessage>(
  schema: Output,
  reply: MessageShape<Output>,
  { cache, cacheIf, onReply }: ApiCallOptions<MessageShape<Output>>,
): void {
  if (cache && (!cacheIf || cacheIf(reply))) {
    apiEnvironment().cache.cacheReplyJson(cache, messageToJsonMap(schema, reply));
  }
  onReply?.(reply);
}

const THROTTLE = 3000;
const lastStarts = new Map<DescMethodUnary, { token: string; time: number }>();

const trailingCalls = new Map<DescMethodUnary, Promise<unknown>>();

function callOnTrailingEdge(method: DescMethodUnary, ask: () => Promise<unknown>): Promise<unknown> {
  const left = lastStarts.get(method)!.time + THROTTLE - performance.now();
  const call =
    trailingCalls.get(method) ??
    new Promise((resolve) => setTimeout(resolve, left)).then(() => {
      trailingCalls.delete(method);
      return ask();
    });
  trailingCalls.set(method, call);
  return call;
}

/**
 * The start counts, not the end: a call that fails holds back the next one too. A new session begins anew, since
 * what the last one fetched is gone.
 */
function mayStart(method: DescMethodUnary, token: string): boolean {
  const time = performance.now();
  const last = lastStarts.get(method);
  if (last?.token === token && time - last.time < THROTTLE) return false;
  lastStarts.set(method, { token, time });
  return true;
}
