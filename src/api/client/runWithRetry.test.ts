import { Code, ConnectError } from '@connectrpc/connect';
import { afterEach, expect, it, vi } from 'vitest';
import { runWithRetry } from './runWithRetry';

afterEach(() => {
  vi.useRealTimers();
});

it.each([
  ['retries after a refused connection', new ConnectError('Connection REFUSED', Code.Unavailable), 3],
  [
    'doesn’t retry while the server is under maintenance',
    new ConnectError('maintenance', Code.Unavailable),
    1,
  ],
  ['retries after a broken stream with another status', new ConnectError('http2: GOAWAY', Code.Internal), 3],
  ['doesn’t retry after a timeout', new ConnectError('connection reset', Code.DeadlineExceeded), 1],
  ['doesn’t retry after a refusal by the server', new ConnectError('不可以', Code.PermissionDenied), 1],
  ['retries after a broken socket', new Error('Broken pipe'), 3],
  ['doesn’t retry after an error in the app’s own code', new TypeError('undefined is not a function'), 1],
])('runWithRetry %s', async (_, error, attempts) => {
  vi.useFakeTimers();
  const call = vi.fn(() => Promise.reject(error));
  const result = expect(runWithRetry(call)).rejects.toBe(error);
  await vi.advanceTimersByTimeAsync(549);
  expect(call).toHaveBeenCalledTimes(Math.min(attempts, 2));
  await vi.advanceTimersByTimeAsync(1);
  await result;
  expect(call).toHaveBeenCalledTimes(attempts);
});
