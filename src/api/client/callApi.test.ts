import { Code, ConnectError, type ConnectRouter } from '@connectrpc/connect';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { Comment, Post } from '@/api/schema/gen/feed/v1/feed_pb';
import { Product as ProductService } from '@/api/schema/gen/product/v1/product_pb';
import { Call } from '@/api/schema/gen/sns/v1/sns_pb';
import { System as SystemService } from '@/api/schema/gen/system/v1/system_pb';
import { Login, User as UserService } from '@/api/schema/gen/user/v1/user_pb';
import { fakeApi } from './fakeApi';
import { FeedComment, FeedPost } from './feed';
import { Product } from './product';
import { SnsCall } from './sns';
import { System } from './system';
import { User, UserLogin } from './user';

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] });
});
afterEach(() => {
  vi.useRealTimers();
});

/** Waits for a call while the delays between its attempts pass. */
async function withRetries<T>(call: Promise<T>): Promise<T> {
  await vi.advanceTimersByTimeAsync(1000);
  return call;
}

const posts = (likePost: () => object) => (router: ConnectRouter) => {
  router.service(Post, { likePost });
};
const failWith = (message: string, code: Code) => () => {
  throw new ConnectError(message, code);
};

describe('callApi', () => {
  it('sends the phone’s data and the session’s token in ASCII headers', async () => {
    const app = fakeApi(posts(() => ({})));
    app.stored.set('device_model', '小米 Mi 9').set('location_latitude', 31.25);
    await FeedPost.likePost(1);
    const headers = Object.fromEntries(app.calls[0]!.headers);
    expect(headers).toMatchObject({
      authorization: 'Bearer token-1',
      'x-app-version': '1.0.0',
      'x-model': 'Mi 9',
      'x-lat': '31.25',
      'x-lng': '0.0',
    });
  });

  it('sends no token while nobody is logged in, and no headers at all with a WeChat login', async () => {
    const app = fakeApi(({ service }) => {
      service(Login, { loginByWechat: () => ({}), checkRiskByPhone: () => ({}) });
    });
    await UserLogin.loginByWechat('code');
    app.session.token = '';
    await UserLogin.checkRiskByPhone('1');
    const [wechat, risk] = app.calls.map(({ headers }) => headers);
    expect([wechat!.has('authorization'), wechat!.has('x-guid')]).toEqual([false, false]);
    expect([risk!.has('authorization'), risk!.has('x-guid')]).toEqual([false, true]);
  });

  it('retries after a broken connection with the current token', async () => {
    const app = fakeApi(
      posts(() => {
        app.session.token = `token-${app.calls.length + 1}`;
        if (app.calls.length < 3) throw new ConnectError('Connection refused', Code.Unavailable);
        return {};
      }),
    );
    expect(await withRetries(FeedPost.likePost(1))).toBe(true);
    const tokens = app.calls.map(({ headers }) => headers.get('authorization'));
    expect(tokens).toEqual(['Bearer token-1', 'Bearer token-2', 'Bearer token-3']);
  });

  it('doesn’t retry after another user has logged in', async () => {
    const app = fakeApi(
      posts(() => {
        Object.assign(app.session, { token: 'token-2', userId: 8 });
        throw new ConnectError('Connection refused', Code.Unavailable);
      }),
    );
    const failing = expect(FeedPost.likePost(1)).rejects.toThrow('The user has logged out');
    await withRetries(failing);
    expect([app.calls.length, app.toasts]).toEqual([1, []]);
  });

  it('shows the error of a failed call once, and resolves with false or undefined', async () => {
    const app = fakeApi(({ service }) => {
      service(Post, {
        likePost: failWith('点赞太快', Code.FailedPrecondition),
        getDetail: failWith('Connection reset', Code.Unavailable),
      });
    });
    app.ui.isWaiting = true;
    expect(await withRetries(FeedPost.likePost(1))).toBe(false);
    expect(await withRetries(FeedPost.getDetail(1))).toBeUndefined();
    expect(app.toasts).toEqual(['点赞太快', 'serviceUnavailable']);
    expect(app.calls).toHaveLength(1 + 3);
  });

  it('repeats a call after a timeout if it sets a state, and shows an error only if the user is waiting for the result', async () => {
    const noReply = () => new Promise<object>(() => {});
    const initPwd = vi.fn(() => ({})).mockImplementationOnce(noReply as () => object);
    const app = fakeApi(({ service }) => {
      service(UserService, { initPwd });
      service(Post, { getDetail: noReply });
      service(Call, { startCall: noReply });
    });
    const afterDeadlines = async <T>(call: Promise<T>) => {
      await vi.advanceTimersByTimeAsync(20_000);
      return call;
    };
    expect(await afterDeadlines(User.initPwd('secret'))).toMatchObject({ status: 0 });
    expect(initPwd).toHaveBeenCalledTimes(2);
    expect(await afterDeadlines(FeedPost.getDetail(1))).toBeUndefined();
    expect(app.toasts).toEqual([]);
    expect(await afterDeadlines(SnsCall.startCall('7_1', 0, () => {}))).toBeFalsy();
    expect(app.toasts).toEqual(['requestTimedOut']);
  });

  it('rejects if the handling of the reply throws an error', async () => {
    const app = fakeApi(({ service }) => service(Post, { sharePost: () => ({}) }));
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
          app.session.token = '';
          return { userId: 7 };
        },
      });
    });
    vi.advanceTimersByTime(3000);
    expect(await User.getProfile()).toMatchObject({ userId: 7 });
    expect(app.cached.size).toBe(0);
  });

  it('ignores an expired session if another user has logged in meanwhile', async () => {
    const app = fakeApi(({ service }) =>
      service(Post, {
        getDetail: () => {
          app.session.token = 'of the next user';
          throw new ConnectError('登录已过期', Code.Unauthenticated);
        },
      }),
    );
    app.ui.hasJustTapped = true;
    expect(await FeedPost.getDetail(1)).toBeUndefined();
    expect([app.session.logouts, app.toasts]).toEqual([[], []]);
  });

  it('can limit a call to one attempt, and can pass an expected error to the caller', async () => {
    const app = fakeApi(({ service }) => {
      service(SystemService, { getCooperationData: failWith('Connection refused', Code.Unavailable) });
      service(Call, { startCall: failWith('扣费失败', Code.FailedPrecondition) });
    });
    app.ui.isWaiting = true;
    await System.getCooperationData();
    expect(app.calls).toHaveLength(1);
    const offerSparks = vi.fn();
    expect(await SnsCall.startCall('7_1', 0, offerSparks)).toBe(false);
    expect(offerSparks).toHaveBeenCalledOnce();
    expect(app.toasts).toEqual(['serviceUnavailable']);
  });
});

describe('guards and throttling', () => {
  it('send no request for a post without an id, and show an error', async () => {
    const app = fakeApi(({ service }) => {
      service(Post, { likePost: () => ({}), getDetail: () => ({}) });
      service(Comment, { likeComment: () => ({}) });
    });
    expect(await FeedPost.likePost(0)).toBe(false);
    expect(await FeedPost.getDetail(0)).toBeUndefined();
    expect(await FeedComment.likeComment(0)).toBe(true);
    expect(app.toasts).toEqual(['ID错误，请联系管理员', 'ID错误，请联系管理员']);
    expect(app.calls).toHaveLength(1);
  });

  it('allow one call of a throttled method in 3 s, even if it fails, and start again with a new session', async () => {
    const getBanInfoList = vi.fn(failWith('坏了', Code.Internal));
    const app = fakeApi(({ service }) => service(UserService, { getBanInfoList }));
    vi.advanceTimersByTime(6000);
    await User.getBanInfoList();
    const next = User.getBanInfoList();
    await vi.advanceTimersByTimeAsync(2990);
    expect(getBanInfoList).toHaveBeenCalledOnce();
    await vi.advanceTimersByTimeAsync(10);
    await next;
    app.session.token = 'token-2';
    await User.getBanInfoList();
    expect(getBanInfoList).toHaveBeenCalledTimes(3);
  });

  it('give callers that are throttled one shared, later reply', async () => {
    let coin = 6;
    const app = fakeApi(({ service }) => service(ProductService, { getCoin: () => ({ coin }) }));
    vi.advanceTimersByTime(3000);
    expect(await Product.getCoin()).toMatchObject({ coin: 6 });
    coin = 55;
    const later = [Product.getCoin(), Product.getCoin()];
    await vi.advanceTimersByTimeAsync(3000);
    expect(await Promise.all(later)).toMatchObject([{ coin: 55 }, { coin: 55 }]);
    expect(app.calls).toHaveLength(2);
  });
});
