import { Code, ConnectError } from '@connectrpc/connect';
import { Login } from '@/api/schema/gen/user/v1/user_pb';
import { apiEnvironment } from './environment';

const MAX_DELAY = 15_000;
const DEADLINE = 10_000;

/** Done once the gateway answers, whatever it says. Polls with exponential backoff, and the user hears nothing of it. */
export async function untilReachable(pause: number): Promise<void> {
  for (let next = pause; ; next = Math.min(next * 2, MAX_DELAY)) {
    await new Promise((resolve) => setTimeout(resolve, next));
    if (await isReachable()) return;
  }
}

async function isReachable(): Promise<boolean> {
  try {
    await apiEnvironment().transport.unary(Login.method.getPublicKey, undefined, DEADLINE, undefined, {});
    return true;
  } catch (error) {
    const { code } = ConnectError.from(error);
    return code !== Code.Unavailable && code !== Code.DeadlineExceeded;
  }
}
