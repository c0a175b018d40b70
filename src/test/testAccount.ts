import type { ConnectRouter, ServiceImpl } from '@connectrpc/connect';
import { Sms } from '@/api/schema/gen/third/v1/third_pb';
import { Login, User } from '@/api/schema/gen/user/v1/user_pb';
import { navigator } from '@/app/navigation/Navigator';
import type { Device } from '@/device/device';
import type { CarrierEvent } from '@/device/sdk/carrier';
import { Emitter } from '@/device/sdk/Emitter';
import type { QqLoginResponse } from '@/device/sdk/qq';
import type { WeChatAuthResponse } from '@/device/sdk/wechat';
import { routes } from '@/start/routes';
import { overlay } from '@/ui_kit/feedback/overlay';
import { startTestApp } from './startTestApp';

export type LoginMethods = Partial<ServiceImpl<typeof Login>>;

/** Controls how the fake SDKs respond. Tests emit the responses of WeChat, QQ and the carrier themselves. */
class SdkResponses {
  readonly weChat = new Emitter<WeChatAuthResponse>();
  readonly qq = new Emitter<QqLoginResponse>();
  readonly carrier = new Emitter<CarrierEvent>();
  /** The response to each request for an SMS code. Without `err`, the code was sent. */
  smsCode: { err?: { message: string } } = {};
}

interface FakeLoginSdks extends Pick<Device, 'smsCodes' | 'smsMessages' | 'carrierLogin'> {
  weChat: Partial<Device['weChat']>;
  qq: Partial<Device['qq']>;
}

interface TestAccountOptions {
  /** Preferences that an earlier run of the app has stored, by key. */
  preferences?: Record<string, unknown>;
  /** Cached replies as JSON objects, by key. */
  replies?: Record<string, unknown>;
  login?: LoginMethods;
  user?: Partial<ServiceImpl<typeof User>>;
  sms?: Partial<ServiceImpl<typeof Sms>>;
  /** Adds more services to the fake server. */
  otherServices?: (router: ConnectRouter) => unknown;
}

/**
 * For tests: starts the app on a fake phone and opens the login page. `calls` lists the calls to the server and
 * the SDKs, and `sdk` controls the responses of the SDKs.
 */
export async function startTestLogin(options: TestAccountOptions = {}) {
  const { preferences, replies, login = {}, user, sms = {}, otherServices } = options;
  const app = await startTestApp({
    preferences: { first_open: true, ...preferences },
    replies,
    backEnd(router) {
      otherServices?.(router);
      router
        .service(Login, login)
        .service(User, { getProfile: () => ({ userId: 9, imUid: 'quon-9' }), ...user })
        .service(Sms, sms);
    },
  });
  const { device } = app.services;
  Object.assign(device.analytics, {
    event: async (name: string, { user_id }: Record<string, string>) => app.calls.push(`${name} ${user_id}`),
  });
  const sdk = new SdkResponses();
  Object.assign(device, createFakeLoginSdks(sdk, app.calls));
  const view = () => null;
  navigator.pages.register(routes.map(({ name }) => ({ name, load: async () => ({ default: view }) })));
  await navigator.replaceAll('/login_login_main');
  // Tests see only the toasts and calls that they cause themselves.
  overlay.closeToast();
  app.calls.length = 0;
  return {
    ...app,
    sdk,
    /** The name and the arguments of the top page. */
    get page() {
      const top = navigator.openLayers.findLast((layer) => layer.kind === 'page');
      return [top?.name, top?.props];
    },
    get toast() {
      return overlay.toast?.text;
    },
  };
}

/** Creates the SDKs that a login uses. They add the calls that the user would notice to `calls`. */
function createFakeLoginSdks(sdk: SdkResponses, calls: string[]): FakeLoginSdks {
  const logCall = (name: string) => async () => void calls.push(name);
  return {
    smsCodes: {
      uploadPrivacyStatus: async () => {},
      getTextCode: async () => {
        calls.push('SMS SDK');
        return sdk.smsCode;
      },
    },
    smsMessages: { expect: async () => {}, dismiss: () => {} },
    weChat: {
      registerApp: async () => {},
      isWeChatInstalled: async () => true,
      sendAuth: logCall('WeChat'),
      onAuthResponse: sdk.weChat.listen.bind(sdk.weChat),
    },
    qq: {
      setIsPermissionGranted: async () => {},
      registerApp: async () => {},
      isQQInstalled: async () => true,
      login: logCall('QQ'),
      onLoginResponse: sdk.qq.listen.bind(sdk.qq),
    },
    carrierLogin: {
      register: async () => {},
      uploadPrivacyStatus: async () => {},
      preVerify: async () => ({}),
      setAndroidLandscapeLayout: async () => {},
      setAndroidPortraitLayout: async () => {},
      autoFinishOAuthPage: async () => {},
      verify: logCall('carrier'),
      finishLoginVC: logCall('carrier page closed'),
      hideLoading: async () => {},
      onEvent: sdk.carrier.listen.bind(sdk.carrier),
    },
  };
}
