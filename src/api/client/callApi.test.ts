/*
 * Tests what `callApi` does with replies, refusals, timeouts and lost connections, by calling the
 * app's API functions against a fake server. A test gives `fakeApi` its routes, makes a call, and
 * then checks the result, the requests in `app.calls` or the messages in `app.toasts`. Timers are
 * faked, so a call that waits for a retry, a timeout or the throttle settles only when the test
 * advances them. Some handlers change the session while they run, to imitate a logout or a new
 * login during a call.
 */
import { Code, ConnectError, type ConnectRouter } from '@connectrpc/connect';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { Post } from '@/api/schema/gen/feed/v1/feed_pb';
import { Product as ProductService } from '@/api/schema/gen/product/v1/product_pb';
import { Call } from '@/api/schema/gen/sns/v1/sns_pb';
import { System as SystemService } from '@/api/schema/gen/system/v1/system_pb';
import { Login, User as UserService } from '@/api/schema/gen/user/v1/user_pb';
import { fakeApi } from './fakeApi';
import { FeedPost } from './feed';
import { Product } from './product';
import { SnsCall } from './sns';
import { System } from './system';
import { User, UserLogin } from './user';

beforeEach(() => {
  // Only these three are faked. `Date` and promises work as usual, so a call that needs no timer
  // can simply be awaited.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] });
});
afterEach(() => {
  vi.useRealTimers();
});

/** Advances the fake timers and waits for the call. By default, enough time passes for all retries. */
async function finish<Result>(call: Promise<Result>, passingMs = 1000): Promise<Result> {
  // The async variant lets promises settle between timers, so a retry that is scheduled while time
  // advances can still run in the same step.
  await vi.advanceTimersByTimeAsync(passingMs);
  return call;
}

/** Returns the routes of a fake server that only knows `likePost`. */
const postServer = (likePost: () => object) => (router: ConnectRouter) => {
  // Connect answers calls of the service's other methods with the code Unimplemented.
  router.service(Post, { likePost });
};
const failWith = (message: string, code: Code) => () => {
  throw new ConnectError(message, code);
};
/**
 * The promise never settles, so only the client's own timeout of 10 seconds ends such an attempt.
 */
const neverReply = () => new Promise<object>(() => {});

describe('callApi', () => {
  it('sends the session token and the phone’s model and location as ASCII headers', async () => {
    const app = fakeApi(postServer(() => ({})));
    // `ascii` removes the Chinese characters and then the leading space, which leaves "Mi 9". The
    // longitude isn't set here and is sent as "0.0", because `decimalText` adds a decimal place to
    // integers.
    app.stored.set('device_model', '小米 Mi 9').set('location_latitude', 31.25);
    await FeedPost.likePost(1);
    // Iterating over headers yields lower-case names, although `buildCallOptions` writes them with
    // capitals.
    const headers = Object.fromEntries(app.calls[0]!.headers);
    expect(headers).toMatchObject({
      authorization: 'Bearer token-1',
      'x-app-version': '1.0.0',
      'x-model': 'Mi 9',
      'x-lat': '31.25',
      'x-lng': '0.0',
    });
  });

  it('sends no token if nobody is logged in', async () => {
    const app = fakeApi(({ service }) => service(Login, { checkRiskByPhone: () => ({}) }));
    app.session.token = '';
    await UserLogin.checkRiskByPhone('1');
    const headers = app.calls[0]!.headers;
    expect(headers.has('authorization')).toBe(false);
    // The device headers are still sent, unlike in the login with WeChat below.
    expect(headers.has('x-guid')).toBe(true);
  });

  it('sends neither a session token nor a device id for a login with WeChat', async () => {
    const app = fakeApi(({ service }) => service(Login, { loginByWechat: () => ({}) }));
    await UserLogin.loginByWechat('code');
    const headers = app.calls[0]!.headers;
    expect(headers.has('authorization')).toBe(false);
    expect(headers.has('x-guid')).toBe(false);
  });

  it('retries with the current session token after a lost connection', async () => {
    const app = fakeApi(
      postServer(() => {
        // The request is already in `app.calls` when its handler runs. The first attempt sees
        // length 1, sets token-2 and fails. The second sets token-3 and fails. The third sees
        // length 3 and succeeds.
        app.session.token = `token-${app.calls.length + 1}`;
        if (app.calls.length < 3) throw new ConnectError('Connection refused', Code.Unavailable);
        return {};
      }),
    );
    expect(await finish(FeedPost.likePost(1))).toBe(true);
    const tokens = app.calls.map(({ headers }) => headers.get('authorization'));
    expect(tokens).toEqual(['Bearer token-1', 'Bearer token-2', 'Bearer token-3']);
  });

  it('doesn’t retry a failed request after another user has logged in', async () => {
    const app = fakeApi(
      postServer(() => {
        // The user id changes too. In the test above, only the token changes, and the call is
        // still retried.
        Object.assign(app.session, { token: 'token-2', userId: 8 });
        throw new ConnectError('Connection refused', Code.Unavailable);
      }),
    );
    // `rejects` is attached before the timers advance. Otherwise, the promise could reject without
    // a handler, which Vitest reports as an error.
    await finish(expect(FeedPost.likePost(1)).rejects.toThrow('The user has logged out'));
    expect(app.calls).toHaveLength(1);
    expect(app.toasts).toEqual([]);
  });

  it('shows the server’s message and returns false if the server refuses a change', async () => {
    const app = fakeApi(postServer(failWith('点赞太快', Code.FailedPrecondition)));
    // The reply type of `likePost` is empty, so `callApi` turns the missing reply into false.
    expect(await finish(FeedPost.likePost(1))).toBe(false);
    expect(app.toasts).toEqual(['点赞太快']);
    expect(app.calls).toHaveLength(1);
  });

  it('shows one error and returns undefined if all three attempts fail', async () => {
    const app = fakeApi(({ service }) =>
      service(Post, { getDetail: failWith('Connection reset', Code.Unavailable) }),
    );
    app.ui.isWaiting = true;
    expect(await finish(FeedPost.getDetail(1))).toBeUndefined();
    // The user sees the app's own text instead of "Connection reset", and only once for three
    // attempts.
    expect(app.toasts).toEqual(['serviceUnavailable']);
    expect(app.calls).toHaveLength(3);
  });

  it('retries after a timeout if the call is safe to repeat', async () => {
    // Only the first attempt hangs. The second one gets the default implementation's reply.
    const initPwd = vi.fn(() => ({})).mockImplementationOnce(neverReply as () => object);
    const app = fakeApi(({ service }) => service(UserService, { initPwd }));
    // The 20 seconds cover the first attempt's timeout of 10 seconds, the pause and the second
    // attempt. The status 0 is the default value in an empty reply, so it shows that a reply has
    // arrived.
    expect(await finish(User.initPwd('secret'), 20_000)).toMatchObject({ status: 0 });
    expect(initPwd).toHaveBeenCalledTimes(2);
    expect(app.toasts).toEqual([]);
  });

  it('shows a timeout error only if the request changes data', async () => {
    const app = fakeApi(({ service }) => {
      service(Post, { getDetail: neverReply });
      service(Call, { startCall: neverReply });
    });
    expect(await finish(FeedPost.getDetail(1), 20_000)).toBeUndefined();
    // Check this before the second call, because both calls add their messages to the same list.
    expect(app.toasts).toEqual([]);
    expect(
      await finish(
        SnsCall.startCall('7_1', 0, () => {}),
        20_000,
      ),
    ).toBe(false);
    expect(app.toasts).toEqual(['requestTimedOut']);
  });

  it('rethrows errors that don’t come from the network or the server', async () => {
    const app = fakeApi(({ service }) => service(Post, { sharePost: () => ({}) }));
    // The reply is stored after the request has succeeded, so this error doesn't pass through the
    // handling of failed requests.
    app.cached.set = () => {
      throw new TypeError('no such thing');
    };
    await expect(FeedPost.sharePost(1)).rejects.toThrow('no such thing');
    expect(app.toasts).toEqual([]);
  });

  it('doesn’t cache a reply that arrives after the logout', async () => {
    const app = fakeApi(({ service }) => {
      service(UserService, {
        getProfile: () => {
          // The token changes before the reply arrives, so `ApiCall` skips `onReply` and with it
          // the cache. The caller still gets the reply.
          app.session.token = '';
          return { userId: 7 };
        },
      });
    });
    vi.advanceTimersByTime(3000);
    expect(await User.getProfile()).toMatchObject({ userId: 7 });
    expect(app.cached.size).toBe(0);
  });

  it('doesn’t log out the current user if the previous user’s session has expired', async () => {
    const app = fakeApi(({ service }) =>
      service(Post, {
        getDetail: () => {
          // The error now belongs to an earlier session, so `onFailed` drops it before
          // `reportRpcError` could act on it.
          app.session.token = 'of the next user';
          throw new ConnectError('登录已过期', Code.Unauthenticated);
        },
      }),
    );
    app.ui.hasJustTapped = true;
    expect(await FeedPost.getDetail(1)).toBeUndefined();
    expect(app.session.logouts).toEqual([]);
    expect(app.toasts).toEqual([]);
  });

  it('logs the user out if the session has expired, even if the caller retries the call itself', async () => {
    const app = fakeApi(postServer(failWith('登录已过期', Code.Unauthenticated)));
    app.session.token = 'an expired session';
    // `likePost` rejects here instead of returning false, because its caller retries it.
    // `onFailed` reports the error first, which causes the logout, and then throws it.
    await expect(FeedPost.likePost(1)).rejects.toThrow('登录已过期');
    expect(app.session.logouts).toEqual(['loginExpired']);
  });

  it('removes the cached reply about an item that the server has deleted', async () => {
    const getDetail = vi.fn((): object => ({ content: '早' }));
    const app = fakeApi(({ service }) => service(Post, { getDetail }));
    await FeedPost.getDetail(1);
    // Without this check, the empty cache at the end could also mean that nothing was ever stored.
    expect([...app.cached.keys()]).toEqual(['post_detail_1']);
    getDetail.mockImplementation(failWith('动态不存在', Code.NotFound));
    const onMissing = vi.fn();
    await FeedPost.getDetail(1, { onMissing });
    expect(app.cached.size).toBe(0);
    expect(onMissing).toHaveBeenCalledOnce();
    expect(app.toasts).toEqual([]);
  });

  it('makes only one attempt if the caller has turned off retries', async () => {
    const app = fakeApi(({ service }) =>
      service(SystemService, { getCooperationData: failWith('Connection refused', Code.Unavailable) }),
    );
    // `finish` lets enough time pass for three attempts, so a retry would show up in `app.calls`.
    await finish(System.getCooperationData());
    expect(app.calls).toHaveLength(1);
  });

  it('shows no message for an error that the caller handles itself', async () => {
    const app = fakeApi(({ service }) =>
      service(Call, { startCall: failWith('扣费失败', Code.FailedPrecondition) }),
    );
    const offerSparks = vi.fn();
    // No timers have to advance, because a refusal ends the call at the first attempt.
    expect(await SnsCall.startCall('7_1', 0, offerSparks)).toBe(false);
    expect(offerSparks).toHaveBeenCalledOnce();
    expect(app.toasts).toEqual([]);
  });

  // An id of 0 counts as missing. The results differ because only a method with an empty reply
  // resolves with false.
  it.each([
    ['liking a post', () => FeedPost.likePost(0), false],
    ['loading a post', () => FeedPost.getDetail(0), undefined],
  ])('shows an error instead of %s whose id is missing', async (_, call, result) => {
    // The server could answer both methods, so the empty list of calls shows that the client
    // itself stopped them.
    const app = fakeApi(({ service }) => service(Post, { likePost: () => ({}), getDetail: () => ({}) }));
    expect(await call()).toBe(result);
    expect(app.toasts).toEqual(['ID错误，请联系管理员']);
    expect(app.calls).toEqual([]);
  });
});

describe('a rate-limited API method', () => {
  const INTERVAL_MS = 3000;

  /** Calls are throttled per session, so each test needs its own session. */
  let sessionCount = 0;
  // Set the token before the first call, because calls are assigned to the session in which they
  // start.
  function startSession(routes: (router: ConnectRouter) => void) {
    const app = fakeApi(routes);
    app.session.token = `session-${++sessionCount}`;
    return app;
  }

  it('sends at most one request every 3 seconds, even after a failure', async () => {
    const getBanInfoList = vi.fn(failWith('坏了', Code.Internal));
    startSession(({ service }) => service(UserService, { getBanInfoList }));
    await User.getBanInfoList();
    // Don't await this call yet: it can't settle until the timers below advance.
    const secondCall = User.getBanInfoList();
    // 2990 ms have passed after this step, and exactly 3000 ms after the next one.
    await vi.advanceTimersByTimeAsync(INTERVAL_MS - 10);
    expect(getBanInfoList).toHaveBeenCalledTimes(1);
    await vi.advanceTimersByTimeAsync(10);
    await secondCall;
    expect(getBanInfoList).toHaveBeenCalledTimes(2);
  });

  it('can be called again immediately after a new login', async () => {
    const getBanInfoList = vi.fn(() => ({}));
    const app = startSession(({ service }) => service(UserService, { getBanInfoList }));
    await User.getBanInfoList();
    // No time passes between the two calls. If the new session were still throttled, the second
    // `await` would hang until the test times out.
    app.session.token = 'the next session';
    await User.getBanInfoList();
    expect(getBanInfoList).toHaveBeenCalledTimes(2);
  });

  it('combines calls that have to wait into one request', async () => {
    let coin = 6;
    const app = startSession(({ service }) => service(ProductService, { getCoin: () => ({ coin }) }));
    expect(await Product.getCoin()).toMatchObject({ coin: 6 });
    // The balance changes before the waiting calls are sent, so a reply of 55 shows that they
    // don't reuse the first reply.
    coin = 55;
    const laterReplies = Promise.all([Product.getCoin(), Product.getCoin()]);
    await vi.advanceTimersByTimeAsync(INTERVAL_MS);
    expect(await laterReplies).toMatchObject([{ coin: 55 }, { coin: 55 }]);
    // Three calls lead to two requests: one sent immediately, and one shared by the two calls that
    // waited.
    expect(app.calls).toHaveLength(2);
  });
});
