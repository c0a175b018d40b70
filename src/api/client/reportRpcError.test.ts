import { Code, ConnectError } from '@connectrpc/connect';
import { expect, it } from 'vitest';
import { User } from '@/api/schema/gen/user/v1/user_pb';
import { fakeApi } from './fakeApi';
import { recordReply, reportRpcError } from './reportRpcError';
import { User as UserApi } from './user';

const report = (message: string, code: Code) => reportRpcError(new ConnectError(message, code));

it.each([
  [Code.Canceled, 'x', 'requestAborted'],
  [Code.Unknown, '服务器说', '服务器说'],
  [Code.Unknown, 'HTTP 502', undefined],
  [Code.Unknown, '', 'errorOccurred'],
  [Code.DeadlineExceeded, 'Deadline exceeded', undefined],
  [Code.DeadlineExceeded, 'the operation timed out', undefined],
  [Code.DeadlineExceeded, 'slow database', 'requestTimedOut'],
  [Code.NotFound, '动态不存在', '动态不存在'],
  [Code.Unimplemented, 'x', 'featureUnavailable'],
  [Code.Unavailable, 'x', undefined],
  [Code.DataLoss, 'x', 'x'],
])('shows the status %i with the message "%s" to an inactive user as: %s', (code, message, shown) => {
  const app = fakeApi(() => {});
  report(message, code);
  expect(app.toasts).toEqual(shown ? [shown] : []);
  app.session.loggingOut = true;
  report(message, code);
  expect(app.toasts).toHaveLength(shown ? 1 : 0);
});

it('reports outages and timeouts to a user who is waiting', () => {
  const app = fakeApi(() => {});
  app.ui.isWaiting = true;
  report('x', Code.Unavailable);
  report('HTTP 500', Code.Unknown);
  report('Deadline exceeded', Code.DeadlineExceeded);
  expect(app.toasts).toEqual(['serviceUnavailable', 'serviceUnavailable', 'requestTimedOut']);
});

it('reports an outage once to a user who has just tapped, and again after the server has answered', () => {
  const app = fakeApi(() => {});
  report('x', Code.Unavailable);
  app.ui.hasJustTapped = true;
  report('x', Code.Unavailable);
  report('x', Code.Unavailable);
  expect(app.toasts).toEqual(['serviceUnavailable']);
  recordReply();
  report('x', Code.Unavailable);
  expect(app.toasts).toHaveLength(2);
});

it('shows an error of a page’s automatic retries once, and an error of the user’s own action each time', () => {
  const app = fakeApi(() => {});
  const refuse = (isAwaited = false) =>
    reportRpcError(new ConnectError('服务器开小差了', Code.Internal), isAwaited);
  for (let retry = 0; retry < 3; retry++) {
    refuse();
    recordReply();
  }
  expect(app.toasts).toHaveLength(1);
  refuse(true);
  app.ui.hasJustTapped = true;
  refuse();
  expect(app.toasts).toHaveLength(3);
});

it('shows an error after a tap even if the server answers late', async () => {
  const refuse = () => {
    app.ui.hasJustTapped = false;
    throw new ConnectError('服务器忙', Code.Internal);
  };
  const app = fakeApi(({ service }) => {
    service(User, { checkPhone: refuse });
  });
  for (const hasJustTapped of [false, false, true, false]) {
    app.ui.hasJustTapped = hasJustTapped;
    await UserApi.checkPhone('1');
  }
  expect(app.toasts).toHaveLength(2);
});

it('logs the user out once per expired session', () => {
  const app = fakeApi(() => {});
  app.session.token = 'first';
  report('', Code.Unauthenticated);
  report('', Code.Unauthenticated);
  app.session.token = '';
  report('', Code.Unauthenticated);
  expect([app.session.logouts, app.toasts]).toEqual([['loginExpired'], ['loginExpired']]);

  app.session.token = 'second';
  report('', Code.Unauthenticated);
  expect(app.session.logouts).toHaveLength(2);
});

it('logs a banned user out and shows the reason on the login page', () => {
  const app = fakeApi(() => {});
  app.session.token = 'of a banned user';
  report('账号已禁止使用', Code.Unknown);
  expect([app.session.logouts, app.toasts]).toEqual([['账号已禁止使用'], []]);

  app.session.token = '';
  report('账号已禁止使用', Code.Unknown);
  expect(app.toasts).toEqual(['账号已禁止使用']);

  app.ui.language = 'en';
  report('账号已禁止使用', Code.Unknown);
  expect(app.toasts[1]).toBe('accountSuspended');
});
