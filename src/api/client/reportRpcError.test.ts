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
])('status %i with "%s" shows %s', (code, message, shown) => {
  const app = fakeApi(() => {});
  report(message, code);
  expect(app.toasts).toEqual(shown ? [shown] : []);
  app.session.loggingOut = true;
  report(message, code);
  expect(app.toasts).toHaveLength(shown ? 1 : 0);
});

it('tells whoever waits that no answer came', () => {
  const app = fakeApi(() => {});
  app.ui.isWaiting = true;
  report('x', Code.Unavailable);
  report('HTTP 500', Code.Unknown);
  report('Deadline exceeded', Code.DeadlineExceeded);
  expect(app.toasts).toEqual(['serviceUnavailable', 'serviceUnavailable', 'requestTimedOut']);
});

it('speaks of an outage once, to whoever uses the app', () => {
  const app = fakeApi(() => {});
  report('x', Code.Unavailable);
  app.ui.isTouched = true;
  report('x', Code.Unavailable);
  report('x', Code.Unavailable);
  expect(app.toasts).toEqual(['serviceUnavailable']);
  recordReply();
  report('x', Code.Unavailable);
  expect(app.toasts).toHaveLength(2);
});

it('tells once what a page is refused that tries again by itself, and always what the user has done', () => {
  const app = fakeApi(() => {});
  const refuse = (isAwaited = false) =>
    reportRpcError(new ConnectError('服务器开小差了', Code.Internal), isAwaited);
  for (let retry = 0; retry < 3; retry++) {
    refuse();
    recordReply();
  }
  expect(app.toasts).toHaveLength(1);
  refuse(true);
  app.ui.isTouched = true;
  refuse();
  expect(app.toasts).toHaveLength(3);
});

it('tells a refusal to whoever has tapped for it, also when the server took its time', async () => {
  const refuse = () => {
    app.ui.isTouched = false;
    throw new ConnectError('服务器忙', Code.Internal);
  };
  const app = fakeApi(({ service }) => {
    service(User, { checkPhone: refuse });
  });
  for (const isTouched of [false, false, true, false]) {
    app.ui.isTouched = isTouched;
    await UserApi.checkPhone('1');
  }
  expect(app.toasts).toHaveLength(2);
});

it('ends an expired session once, and the next one too', () => {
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

it('takes a ban to the login page, or shows it when the user is there already', () => {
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
