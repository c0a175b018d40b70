import {
  type ConnectRouter,
  createRouterTransport,
  type Interceptor,
  type Transport,
} from '@connectrpc/connect';
import type { Device } from '@/device/device';
import { LocalFiles } from '@/device/files';
import { Gallery } from '@/device/gallery';
import { type AppState, Lifecycle } from '@/device/lifecycle';
import { MemoryTable } from '@/device/storage/MemoryTable';
import { PlainStorage } from '@/device/storage/TextStorage';

export interface FakeDeviceOptions {
  /** Stored values of an earlier run, by key. */
  preferences?: Record<string, unknown>;
  /** Cached replies as JSON objects, by key. */
  replies?: Record<string, unknown>;
  /** The fake server's routes. All other calls fail. */
  backEnd?: (router: ConnectRouter) => void;
  /** Replaces `backEnd`, for example with a connection to a real server. */
  gateway?: Transport;
  isLocatable?: boolean;
}

/** The parts of the phone that tests need. A test that uses any other part fails. */
type FakeParts = {
  [Part in keyof Device]?: Device[Part] extends (...args: never[]) => unknown
    ? Device[Part]
    : Partial<Device[Part]>;
};

/**
 * For tests: creates a phone whose storage is in memory. Records all calls to the phone, the SDKs and the
 * server in `calls`, by name.
 */
export function createFakeDevice(calls: string[], options: FakeDeviceOptions) {
  const { preferences = {}, replies = {}, backEnd = () => {}, gateway, isLocatable = true } = options;
  /** Creates a method that only records its call. */
  function logCall<Reply = void>(what: string, reply?: Reply) {
    return async () => {
      calls.push(what);
      return reply as Reply;
    };
  }
  const tables = {
    preferences: tableOf(preferences),
    protected: tableOf({}),
    api_cache: tableOf(replies),
    im_user: tableOf({}),
  };
  const files = new LocalFiles(new MemoryTable());
  const { lifecycle, enterState } = createFakeLifecycle();
  let linkListener = (_link: string) => {};
  const logRequest: Interceptor = (next) => (request) => {
    calls.push(request.method.name);
    return next(request);
  };

  const parts: FakeParts = {
    gateway: gateway ?? createRouterTransport(backEnd, { transport: { interceptors: [logRequest] } }),
    preferences: new PlainStorage(tables.preferences),
    protectedPreferences: new PlainStorage(tables.protected),
    files,
    gallery: new Gallery(files, new MemoryTable()),
    mediaCache: { clear: async () => {}, remove: async () => {} },
    removePrivateFiles: logCall('files removed'),
    keepStorage: async () => true,
    nativeBridge: {
      agreeInit: logCall('agreeInit'),
      getAndroidId: async () => 'guid-1',
      getTotalMemory: async () => 4096,
    },
    lifecycle,
    appLinks: {
      listen: (listener) => {
        linkListener = listener;
      },
    },
    ads: {
      register: async ({ androidPrivacy }) => {
        const { androidId, latitude, longitude } = androidPrivacy;
        calls.push(`ads for ${androidId} at ${latitude}, ${longitude}`);
        return true;
      },
    },
    analytics: {
      platformVersion: logCall('analytics', 'fake'),
      initialize: async () => {},
      collectPagesManually: async () => {},
    },
    crashReporting: {
      initialize: logCall('crash reporting', { message: '', appId: '', isSuccess: true }),
      setUserId: async ({ userId }) => void calls.push(`crash user ${userId}`),
      postCatchedException: async ({ crash_message }) => void calls.push(`crash: ${crash_message}`),
    },
    positioning: {
      isAllowed: async () => isLocatable,
      onPermissionChange: async () => {},
      locate: async () => undefined,
    },
    push: { initialize: logCall('push'), createChannel: async () => {}, token: async () => '' },
    qq: { setIsPermissionGranted: async () => {}, registerApp: logCall('QQ') },
    weChat: { registerApp: logCall('WeChat'), onLaunchMessage: () => {} },
  };

  return {
    device: parts as Device,
    tables,
    enterState,
    openLink: (link: string) => linkListener(link),
  };
}

/** Creates a lifecycle whose state changes only when the test calls `enterState`. */
function createFakeLifecycle() {
  const listeners = new Set<(state: AppState) => void>();
  const lifecycle = {
    state: 'resumed' as AppState,
    listen(listener: (state: AppState) => void) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    // These methods work without the browser, so the real ones are used. They need `refreshers`.
    refreshers: new Set(),
    whileVisible: Lifecycle.prototype.whileVisible,
    refreshWhenOutdated: Lifecycle.prototype.refreshWhenOutdated,
    refreshAll: Lifecycle.prototype.refreshAll,
  };
  const enterState = (state: AppState) => {
    lifecycle.state = state;
    for (const listener of listeners) listener(state);
  };
  return { lifecycle, enterState };
}

const tableOf = (values: Record<string, unknown>) =>
  new MemoryTable(new Map(Object.entries(values).map(([key, value]) => [key, JSON.stringify(value)])));
