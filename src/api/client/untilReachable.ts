import { Code, ConnectError } from '@connectrpc/connect';
import { Login } from '@/api/schema/gen/user/v1/user_pb';
import { apiEnvironment } from './environment';

/** The delay between two checks of the gateway. It doubles after each check. */
const FIRST_POLL_DELAY_MS = 3000;
const MAX_POLL_DELAY_MS = 15_000;
const POLL_TIMEOUT_MS = 10_000;

/**
 * Resolves when the gateway answers, even with an error. Polls
 * with exponential backoff and shows nothing to the user.
 */
export async function untilReachable(firstDelayMs: number): Promise<void> {
  let delayMs = firstDelayMs;
  while (true) {
    await new Promise((resolve) => setTimeout(resolve, delayMs));
    if (await isReachable()) return;
    delayMs = delayMs === 0 ? FIRST_POLL_DELAY_MS : Math.min(delayMs * 2, MAX_POLL_DELAY_MS);
  }
}

async function isReachable(): Promise<boolean> {
  try {
    await apiEnvironment().transport.unary(
      Login.method.getPublicKey,
      undefined,
      POLL_TIMEOUT_MS,
      undefined,
      {},
    );
    return true;
  } catch (error) {
    const { code } = ConnectError.from(error);
    return code !== Code.Unavailable && code !== Code.DeadlineExceeded;
  }
}
