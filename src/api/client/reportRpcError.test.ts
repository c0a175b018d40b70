/*
 * Checks how `reportRpcError` turns a failed request into a toast, a logout or silence, depending
 * on the error code, its text and the state of the fake app. Each test gets fresh app state from
 * `fakeApi` and compares the recorded toasts or logouts. `shownErrors` outlives the tests, so it's
 * reset before each one. The fake app returns text keys instead of translations: 'requestTimedOut'
 * is a key, while Chinese toasts are the server's own words.
 */
import { Code, ConnectError } from '@connectrpc/connect';
import { beforeEach, describe, expect, it } from 'vitest';
import { User } from '@/api/schema/gen/user/v1/user_pb';
import { fakeApi } from './fakeApi';
import { reportRpcError } from './reportRpcError';
import { shownErrors } from './shownErrors';
import { User as UserApi } from './user';

const report = (message: string, code: Code) => reportRpcError(new ConnectError(message, code));

const reportOutage = () => report('no network', Code.Unavailable);

/** Forgets the errors that earlier tests have shown, because they wouldn't be shown again. */
beforeEach(() => {
  fakeApi(() => {}).ui.hasJustTapped = true;
  shownErrors.onCall();
  shownErrors.onReply();
});

// The code alone doesn't decide: `Unknown` shows the server's text, but falls back to a general
// message if that is empty.
it.each<[code: keyof typeof Code, message: string, toast: string]>([
  ['Canceled', 'cancelled', 'requestAborted'],
  ['Unknown', '服务器说', '服务器说'],
  ['Unknown', '', 'errorOccurred'],
  ['DeadlineExceeded', 'slow database', 'requestTimedOut'],
  ['NotFound', '动态不存在', '动态不存在'],
  ['Unimplemented', 'unknown method', 'featureUnavailable'],
  ['DataLoss', '数据丢失', '数据丢失'],
])('the app shows the error %s with the message "%s" as the toast "%s"', (code, message, toast) => {
  const app = fakeApi(() => {});
  report(message, Code[code]);
  expect(app.toasts).toEqual([toast]);
});

it.each<[code: keyof typeof Code, message: string]>([
  ['Unavailable', 'no network'],
  ['Unknown', 'HTTP 502'],
  ['DeadlineExceeded', 'Deadline exceeded'],
  ['DeadlineExceeded', 'the operation timed out'],
])(
  'the app hides the error %s with the message "%s" if the user isn’t waiting for a reply',
  (code, message) => {
    // In a new fake app, `isWaiting` and `hasJustTapped` are both false. The tap set in
    // `beforeEach` belonged to another fake app.
    const app = fakeApi(() => {});
    report(message, Code[code]);
    expect(app.toasts).toEqual([]);
  },
);

it('the app shows no errors while the user is being logged out', () => {
  const app = fakeApi(() => {});
  app.session.loggingOut = true;
  // The same error does produce a toast in the first table above, so `loggingOut` is what silences
  // it.
  report('动态不存在', Code.NotFound);
  expect(app.toasts).toEqual([]);
});

it('the app shows an error message for a network failure if the user is waiting for a reply', () => {
  const app = fakeApi(() => {});
  app.ui.isWaiting = true;
  reportOutage();
  report('HTTP 500', Code.Unknown);
  report('Deadline exceeded', Code.DeadlineExceeded);
  expect(app.toasts).toEqual(['serviceUnavailable', 'serviceUnavailable', 'requestTimedOut']);
});

it('the app shows only one message per outage, however many requests fail', () => {
  const app = fakeApi(() => {});
  // Hidden, because the user hasn't tapped yet. A hidden failure doesn't use up the one message:
  // the next failure shows it, and the third stays silent.
  reportOutage();
  app.ui.hasJustTapped = true;
  reportOutage();
  reportOutage();
  expect(app.toasts).toEqual(['serviceUnavailable']);
  shownErrors.onReply();
  reportOutage();
  expect(app.toasts).toHaveLength(2);
});

it('the app shows the message about an outage only once, even if an action of the user times out meanwhile', () => {
  const app = fakeApi(() => {});
  app.ui.hasJustTapped = true;
  reportOutage();
  reportRpcError(new ConnectError('Deadline exceeded', Code.DeadlineExceeded), { isUserAction: true });
  reportOutage();
  expect(app.toasts).toEqual(['serviceUnavailable', 'requestTimedOut']);
});

it('an error message appears only once when a page retries automatically', () => {
  const app = fakeApi(() => {});
  for (let retry = 0; retry < 3; retry++) {
    report('服务器开小差了', Code.Internal);
    // A reply ends an outage, but it doesn't make the app forget an error that the server itself
    // sent.
    shownErrors.onReply();
  }
  expect(app.toasts).toEqual(['服务器开小差了']);
});

it('an already shown error message appears again if the user is waiting for the request', () => {
  const app = fakeApi(() => {});
  const error = new ConnectError('服务器太忙了', Code.Internal);
  reportRpcError(error);
  reportRpcError(error, { isUserAction: true });
  expect(app.toasts).toHaveLength(2);
});

it('an already shown error message appears again if the user’s next tap fails, too', () => {
  const app = fakeApi(() => {});
  report('请稍后再试', Code.Internal);
  app.ui.hasJustTapped = true;
  report('请稍后再试', Code.Internal);
  expect(app.toasts).toHaveLength(2);
});

it('an already shown error message appears again if the user’s next tap fails after a delay', async () => {
  const app = fakeApi(({ service }) => {
    service(User, {
      checkPhone() {
        // The tap expires while the server is working, so `hasJustTapped` is already false when
        // the error is reported. What counts here is the tap at the start of the call.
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

it('the app logs the user out only once if several requests fail because the session has expired', () => {
  const app = fakeApi(() => {});
  // The first failure calls `logout`, which empties the token in the fake app. The second then
  // finds nobody logged in and is ignored.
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

it('the app ignores an expired session if nobody is logged in', () => {
  const app = fakeApi(() => {});
  app.session.token = '';
  report('', Code.Unauthenticated);
  expect(app.session.logouts).toEqual([]);
  expect(app.toasts).toEqual([]);
});

describe('a ban of the user’s account', () => {
  // `Code.Unknown` also occurs with ordinary errors, so the app has to recognise a ban by this
  // text.
  const BANNED = '账号已禁止使用';

  it('logs the user out, and the login page shows the reason', () => {
    const app = fakeApi(() => {});
    app.session.token = 'of a banned user';
    report(BANNED, Code.Unknown);
    expect(app.session.logouts).toEqual([BANNED]);
    // Unlike an expired session, a ban adds no toast, since `logout` already carries the reason.
    expect(app.toasts).toEqual([]);
  });

  // Without a token there is no session to end, so the ban becomes a toast: the server's Chinese
  // text for 'zh', the key of a translation for 'en'.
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
