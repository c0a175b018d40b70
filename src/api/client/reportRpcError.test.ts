import { Code, ConnectError } from '@connectrpc/connect';
import { describe, expect, it } from 'vitest';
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
});

it('shows no errors during a logout', () => {
  const app = fakeApi(() => {});
  app.session.loggingOut = true;
  report('动态不存在', Code.NotFound);
  expect(app.toasts).toEqual([]);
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

it('shows the same error only once while a page retries by itself', () => {
  const app = fakeApi(() => {});
  for (let retry = 0; retry < 3; retry++) {
    report('服务器开小差了', Code.Internal);
    recordReply();
  }
  expect(app.toasts).toEqual(['服务器开小差了']);
});

it('shows the same error again after each of the user’s own actions', () => {
  const app = fakeApi(() => {});
  const error = new ConnectError('服务器太忙了', Code.Internal);
  reportRpcError(error);
  reportRpcError(error, { isAwaited: true });
  expect(app.toasts).toHaveLength(2);
  app.ui.hasJustTapped = true;
  reportRpcError(error);
  expect(app.toasts).toHaveLength(3);
});

it('shows the same error again after a tap, even if the server answers long after the tap', async () => {
  const app = fakeApi(({ service }) => {
    service(User, {
      checkPhone() {
        app.ui.hasJustTapped = false;
        throw new ConnectError('服务器忙', Code.Internal);
      },
    });
  });
  await UserApi.checkPhone('1');
  await UserApi.checkPhone('1');
  expect(app.toasts).toHaveLength(1);
  app.ui.hasJustTapped = true;
  await UserApi.checkPhone('1');
  expect(app.toasts).toHaveLength(2);
  await UserApi.checkPhone('1');
  expect(app.toasts).toHaveLength(2);
});

it('logs the user out once per expired session, although all open calls fail', () => {
  const app = fakeApi(() => {});
  const failTwoCalls = () => {
    report('', Code.Unauthenticated);
    report('', Code.Unauthenticated);
  };
  app.session.token = 'first';
  failTwoCalls();
  expect(app.session.logouts).toEqual(['loginExpired']);
  expect(app.toasts).toEqual(['loginExpired']);

  app.session.token = 'second';
  failTwoCalls();
  expect(app.session.logouts).toEqual(['loginExpired', 'loginExpired']);
});

it('ignores an expired session while nobody is logged in', () => {
  const app = fakeApi(() => {});
  app.session.token = '';
  report('', Code.Unauthenticated);
  expect(app.session.logouts).toEqual([]);
  expect(app.toasts).toEqual([]);
});

describe('a ban', () => {
  const BANNED = '账号已禁止使用';

  it('logs the user out, with the reason on the login page', () => {
    const app = fakeApi(() => {});
    app.session.token = 'of a banned user';
    report(BANNED, Code.Unknown);
    expect(app.session.logouts).toEqual([BANNED]);
    expect(app.toasts).toEqual([]);
  });

  it.each([
    ['zh', BANNED],
    ['en', 'accountSuspended'],
  ])('is shown in the app’s language (%s) to a user who tries to log in', (language, text) => {
    const app = fakeApi(() => {});
    app.session.token = '';
    app.ui.language = language;
    report(BANNED, Code.Unknown);
    expect(app.toasts).toEqual([text]);
  });
});
