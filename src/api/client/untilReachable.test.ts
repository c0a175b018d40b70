import { Code, ConnectError } from '@connectrpc/connect';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { Login } from '@/api/schema/gen/user/v1/user_pb';
import { fakeApi } from './fakeApi';
import { retryOnReconnect } from './untilReachable';

const network = new EventTarget();

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('window', network);
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

it('retryOnReconnect retries when the gateway answers or the phone is online, and later if the last retry has failed', async () => {
  let isDown = true;
  fakeApi((router) => {
    router.service(Login, {
      getPublicKey() {
        if (isDown) throw new ConnectError('down', Code.Unavailable);
        return {};
      },
    });
  });
  const retry = vi.fn();
  retryOnReconnect(retry);
  const stop = retryOnReconnect(() => expect.fail('a cancelled retry must not run'));
  stop();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(retry).not.toHaveBeenCalled();
  isDown = false;
  await vi.advanceTimersByTimeAsync(15_000);
  expect(retry).toHaveBeenCalledTimes(1);

  retryOnReconnect(retry);
  await vi.advanceTimersByTimeAsync(15_000);
  expect(retry).toHaveBeenCalledTimes(1);
  await vi.advanceTimersByTimeAsync(5000);
  expect(retry).toHaveBeenCalledTimes(2);
  retryOnReconnect(retry);
  network.dispatchEvent(new Event('online'));
  expect(retry).toHaveBeenCalledTimes(3);
});
