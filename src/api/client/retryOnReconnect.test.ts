import { Code, ConnectError } from '@connectrpc/connect';
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import { Login } from '@/api/schema/gen/user/v1/user_pb';
import { fakeApi } from './fakeApi';
import { retryOnReconnect } from './retryOnReconnect';

const network = new EventTarget();

// The fake clock isn't reset between tests, because the
// delay of a retry depends on when the previous retry ran.
beforeAll(() => {
  vi.useFakeTimers();
  vi.stubGlobal('window', network);
});
afterAll(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

describe('a failed request', () => {
  let isGatewayDown = false;
  beforeEach(async () => {
    isGatewayDown = false;
    fakeApi((router) => {
      router.service(Login, {
        getPublicKey() {
          if (isGatewayDown) throw new ConnectError('down', Code.Unavailable);
          return {};
        },
      });
    });
    // Enough time passes that the retries of the previous test don't delay those of the next one.
    await vi.advanceTimersByTimeAsync(10 * 60_000);
  });

  it('is retried when the server can be reached again', async () => {
    isGatewayDown = true;
    const retry = vi.fn();
    retryOnReconnect(retry);
    await vi.advanceTimersByTimeAsync(60_000);
    expect(retry).not.toHaveBeenCalled();
    isGatewayDown = false;
    await vi.advanceTimersByTimeAsync(15_000);
    expect(retry).toHaveBeenCalledTimes(1);
  });

  it('is retried after longer and longer pauses', async () => {
    const retry = vi.fn();
    retryOnReconnect(retry);
    await vi.advanceTimersByTimeAsync(10_000);
    expect(retry).toHaveBeenCalledTimes(1);
    retryOnReconnect(retry);
    await vi.advanceTimersByTimeAsync(19_000);
    expect(retry).toHaveBeenCalledTimes(1);
    await vi.advanceTimersByTimeAsync(1000);
    expect(retry).toHaveBeenCalledTimes(2);
  });

  it('is retried immediately when the phone is online again', () => {
    const retry = vi.fn();
    retryOnReconnect(retry);
    network.dispatchEvent(new Event('online'));
    expect(retry).toHaveBeenCalledTimes(1);
  });

  it('isn’t retried after it was canceled', async () => {
    const retry = vi.fn();
    const cancel = retryOnReconnect(retry);
    cancel();
    network.dispatchEvent(new Event('online'));
    await vi.advanceTimersByTimeAsync(60_000);
    expect(retry).not.toHaveBeenCalled();
  });
});
