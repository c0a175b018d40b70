import type { DescMessage, DescMethodUnary, MessageInitShape, MessageShape } from '@bufbuild/protobuf';
import { Code, ConnectError } from '@connectrpc/connect';
import { buildCallOptions } from './buildCallOptions';
import { apiEnvironment } from './environment';
import { isTimeout } from './rpcErrors';
import { runWithRetry } from './runWithRetry';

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

/** The request, or a function that returns the current request for each attempt. */
export type RequestOf<Input extends DescMessage> = MessageInitShape<Input> | (() => MessageInitShape<Input>);

/**
 * If the first attempt times out, the next one gets this shorter timeout, because the user has already been
 * waiting.
 */
const SECOND_TIMEOUT_MS = 5000;

/**
 * Sends a request to the server, and retries broken connections. Rejects with a ConnectError if the server
 * refuses the request, if no reply arrives, or if the user logs out in the meantime.
 */
export async function sendRequest<Input extends DescMessage, Output extends DescMessage>(
  method: DescMethodUnary<Input, Output>,
  request: RequestOf<Input>,
  { unanswered, withoutHeaders }: { unanswered?: Unanswered; withoutHeaders?: boolean },
): Promise<MessageShape<Output>> {
  const { session, transport } = apiEnvironment();
  const { userId } = session;
  const logoutSignal = session.token ? session.requestSignal : undefined;

  const attempt = async (shorterTimeoutMs?: number) => {
    // A retry must not contain the token of another user who has logged in since.
    if (userId && session.userId !== userId) throw new ConnectError('The user has logged out', Code.Canceled);
    const { headers, timeoutMs } = buildCallOptions();
    const sentHeaders = withoutHeaders ? undefined : headers;
    const input = typeof request === 'function' ? request() : request;
    const response = await untilAborted(logoutSignal, (signal) =>
      transport.unary(method, signal, shorterTimeoutMs ?? timeoutMs, sentHeaders, input),
    );
    return response.message;
  };

  if (unanswered === 'fail without retry' || unanswered === 'throw without retry') return attempt();
  try {
    return await runWithRetry(() => attempt());
  } catch (error) {
    if (unanswered !== 'retry after timeout' || !isTimeout(error)) throw error;
    return runWithRetry(() => attempt(SECOND_TIMEOUT_MS));
  }
}

/**
 * Calls `send` with a new signal that is aborted together with `source`. The transport never removes its
 * listeners from the signal that it gets. On `source`, they would accumulate until the logout.
 */
async function untilAborted<Result>(
  source: AbortSignal | undefined,
  send: (signal: AbortSignal) => Promise<Result>,
): Promise<Result> {
  const controller = new AbortController();
  const abort = () => controller.abort(source?.reason);
  if (source?.aborted) abort();
  source?.addEventListener('abort', abort);
  try {
    return await send(controller.signal);
  } finally {
    source?.removeEventListener('abort', abort);
  }
}
