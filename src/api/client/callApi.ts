/**
 * The app's API client. Each API function, such as `FeedPost.getDetail`, calls `callApi` or `sendAction` with a
 * method, a request and its own options. They do what all calls have in common: they retry broken connections,
 * cache replies for pages that open later, and show errors to the user. They resolve with the reply, or with
 * undefined if there is none. Methods with an empty reply resolve with true or false.
 */
import type { DescMessage, DescMethodUnary, MessageInitShape, MessageShape } from '@bufbuild/protobuf';
import { type Empty, EmptySchema } from '@bufbuild/protobuf/wkt';
import { Code, ConnectError } from '@connectrpc/connect';
import { buildCallOptions } from './buildCallOptions';
import { isReadingCache, readReply, storeReply } from './cachedReply';
import { apiEnvironment } from './environment';
import { reportRpcError } from './reportRpcError';
import { isRefusal, isTimeout, isUnanswered } from './rpcErrors';
import { runWithRetry } from './runWithRetry';
import { shownErrors } from './shownErrors';
import { throttle } from './throttle';

export interface ApiCallOptions<Reply> {
  /** If this is false, the call sends no request and resolves as if it had failed. */
  sendIf?: boolean;
  /**
   * Limits how often the method is called (see `throttle`). Use this for data that many callers request at
   * once.
   */
  throttle?: true;
  /**
   * Caches the reply under this key, so that a page can show it immediately when it opens. The cached reply
   * is removed if the server reports that the item doesn't exist or that this user may not see it.
   */
  cache?: string;
  /** Returns whether to cache a reply. By default, all replies are cached. */
  cacheIf?: (reply: Reply) => boolean;
  /**
   * Called with the reply, for example to store one of its values. Not called if the session has ended in the
   * meantime.
   */
  onReply?: (reply: Reply) => void;
  /** Sends no headers: a login through WeChat or QQ must not contain the token of an older session. */
  withoutHeaders?: boolean;
  /**
   * Handlers for errors that the caller expects. The keys are the server's exact messages. The user doesn't
   * see these errors.
   */
  expectedErrors?: Record<string, () => void>;
  /**
   * Called with the error code if the server refuses the request. Not called if the server can't be reached.
   */
  onRefused?: (code: Code) => void;
  /**
   * What happens if no reply arrives. By default, broken connections are retried, and then the call fails.
   */
  unanswered?: Unanswered;
  /** Shows no error to the user if the server refuses the request. */
  silent?: boolean;
  /** Set by `sendAction`. */
  isUserAction?: true;
  /** Called instead of showing an error if the requested item doesn't exist. */
  onMissing?: () => void;
}

/** What to do if no reply arrives. The server may or may not have executed the call. */
export type Unanswered =
  | 'fail without retry'
  /** Also retries after a timeout. Use this only for idempotent calls, such as setting a value. */
  | 'retry after timeout'
  /** Throws a ConnectError and shows no message. For callers that retry until the server answers. */
  | 'throw'
  /**
   * Throws after the first attempt. For calls that aren't idempotent, such as publishing a post: before a
   * retry, the caller checks whether the server has already executed the call.
   */
  | 'throw without retry';

const withdrawnCodes = new Set([Code.NotFound, Code.PermissionDenied]);

/**
 * If the first attempt times out, the next one gets this shorter timeout, because the user has already been
 * waiting.
 */
const SECOND_TIMEOUT_MS = 5000;

type ApiResult<Output extends DescMessage> =
  MessageShape<Output> extends Empty ? boolean : MessageShape<Output> | undefined;

/** The request, or a function that returns the current request for each attempt. */
type RequestOf<Input extends DescMessage> = MessageInitShape<Input> | (() => MessageInitShape<Input>);

const hasEmptyReply = ({ output }: DescMethodUnary) => output.typeName === EmptySchema.typeName;

export async function callApi<Input extends DescMessage, Output extends DescMessage>(
  method: DescMethodUnary<Input, Output>,
  request: RequestOf<Input>,
  options: ApiCallOptions<MessageShape<Output>> = {},
): Promise<ApiResult<Output>> {
  // The call is inside `cachedReply`, which sends no request.
  if (isReadingCache()) {
    const cached = options.cache ? await readReply(method.output, options.cache) : undefined;
    return cached as ApiResult<Output>;
  }
  const call = async () => {
    const reply = options.sendIf === false ? undefined : await new ApiCall(method, request, options).run();
    return (hasEmptyReply(method) ? reply !== undefined : reply) as ApiResult<Output>;
  };
  return options.throttle ? throttle(method, call) : call();
}

/**
 * Calls a method for an action of the user, such as a like or a login. The user sees the error of each failed
 * action. `callApi` hides errors that the user has already seen, because pages retry their calls
 * automatically.
 */
export const sendAction: typeof callApi = (method, request, options) =>
  callApi(method, request, { ...options, isUserAction: true });

/** A call with all its attempts. It belongs to the user who is logged in when it starts. */
class ApiCall<Input extends DescMessage, Output extends DescMessage> {
  private readonly session = apiEnvironment().session;
  private readonly token = this.session.token;
  private readonly userId = this.session.userId;
  private readonly logoutSignal = this.token ? this.session.requestSignal : undefined;

  constructor(
    private readonly method: DescMethodUnary<Input, Output>,
    private readonly request: RequestOf<Input>,
    private readonly options: ApiCallOptions<MessageShape<Output>>,
  ) {}

  /** Resolves with undefined if the call has failed and its error has been handled. */
  async run(): Promise<MessageShape<Output> | undefined> {
    shownErrors.onCall();
    let reply: MessageShape<Output>;
    try {
      reply = await this.send();
    } catch (error) {
      if (!(error instanceof ConnectError)) throw error;
      this.onFailed(error);
      return undefined;
    }
    shownErrors.onReply();
    if (this.isSameSession) this.onReply(reply);
    // Return the reply even after a logout: the caller must know that the server has executed the call.
    return reply;
  }

  /** False if the user has logged out, or another user has logged in, since the call started. */
  private get isSameSession(): boolean {
    return this.session.token === this.token;
  }

  private send(): Promise<MessageShape<Output>> {
    const { unanswered } = this.options;
    if (unanswered === 'fail without retry' || unanswered === 'throw without retry') return this.attempt();
    return runWithRetry(() => this.attempt()).catch((error) => {
      if (unanswered === 'retry after timeout' && isTimeout(error))
        return runWithRetry(() => this.attempt(SECOND_TIMEOUT_MS));
      throw error;
    });
  }

  private async attempt(timeout?: number): Promise<MessageShape<Output>> {
    // A retry must not contain the token of another user who has logged in since.
    if (this.userId && this.session.userId !== this.userId)
      throw new ConnectError('The user has logged out', Code.Canceled);
    const { method, request, options } = this;
    const { headers, timeoutMs } = buildCallOptions();
    const input = typeof request === 'function' ? request() : request;
    const sentHeaders = options.withoutHeaders ? undefined : headers;
    const { transport } = apiEnvironment();
    return this.untilLogout(
      async (signal) =>
        (await transport.unary(method, signal, timeout ?? timeoutMs, sentHeaders, input)).message,
    );
  }

  /**
   * Calls `send` with a signal that is aborted when the user logs out. Each call needs its own signal,
   * because the transport never removes its listeners from the signal. On `logoutSignal`, they would
   * accumulate until the logout.
   */
  private async untilLogout<Result>(send: (signal: AbortSignal) => Promise<Result>): Promise<Result> {
    const { logoutSignal } = this;
    const canceling = new AbortController();
    const cancel = () => canceling.abort(logoutSignal?.reason);
    if (logoutSignal?.aborted) cancel();
    logoutSignal?.addEventListener('abort', cancel);
    try {
      return await send(canceling.signal);
    } finally {
      logoutSignal?.removeEventListener('abort', cancel);
    }
  }

  private onReply(reply: MessageShape<Output>): void {
    const { cache, cacheIf = () => true, onReply } = this.options;
    if (cache && cacheIf(reply)) storeReply(this.method.output, cache, reply);
    onReply?.(reply);
  }

  /** Throws the error if the caller retries the call later, for example after the account's next login. */
  private onFailed(error: ConnectError): void {
    const { unanswered } = this.options;
    const callerRetries = unanswered === 'throw' || unanswered === 'throw without retry';
    if (!isUnanswered(error)) shownErrors.onReply();
    if (callerRetries && (isUnanswered(error) || !this.isSameSession)) {
      // The caller retries without showing this error. But an expired session must be reported, because this
      // logs the user out.
      if (error.code === Code.Unauthenticated && this.isSameSession) reportRpcError(error);
      throw error;
    }
    // Ignore errors of an earlier session. Otherwise, the next user would see them, or even be logged out.
    if (this.isSameSession) this.handleError(error);
  }

  /** Passes the error to the caller's handlers or shows it to the user. */
  private handleError(error: ConnectError): void {
    const { cache, expectedErrors = {}, isUserAction, onMissing, onRefused, silent } = this.options;
    if (cache && withdrawnCodes.has(error.code)) apiEnvironment().cache.remove(cache);
    if (error.code === Code.NotFound && onMissing) onMissing();
    else if (Object.hasOwn(expectedErrors, error.rawMessage)) expectedErrors[error.rawMessage]!();
    else if (!silent) reportRpcError(error, { isUserAction });
    if (isRefusal(error)) onRefused?.(error.code);
  }
}
