/**
 * The app's API client. Each API function, such as `FeedPost.getDetail`, calls `callApi` or `sendAction` with a
 * method, a request and its own options. They do what all calls have in common: they retry broken connections,
 * cache replies for pages that open later, and show errors to the user. They resolve with the reply, or with
 * undefined if there is none. Methods with an empty reply resolve with true or false.
 */
import type { DescMessage, DescMethodUnary, MessageShape } from '@bufbuild/protobuf';
import { type Empty, EmptySchema } from '@bufbuild/protobuf/wkt';
import { Code, ConnectError } from '@connectrpc/connect';
import { isReadingCache, readReply, storeReply } from './cachedReply';
import { apiEnvironment } from './environment';
import { reportRpcError } from './reportRpcError';
import { isRefusal, isUnanswered } from './rpcErrors';
import { type RequestOf, sendRequest, type Unanswered } from './sendRequest';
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

const withdrawnCodes = new Set([Code.NotFound, Code.PermissionDenied]);

type ApiResult<Output extends DescMessage> =
  MessageShape<Output> extends Empty ? boolean : MessageShape<Output> | undefined;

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

/** Handles the reply or the error of one call. The call belongs to the session in which it starts. */
class ApiCall<Input extends DescMessage, Output extends DescMessage> {
  private readonly session = apiEnvironment().session;
  private readonly token = this.session.token;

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
      reply = await sendRequest(this.method, this.request, this.options);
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
