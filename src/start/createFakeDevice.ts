/*
 * Builds a phone for tests from in-memory tables, a server that runs in the same process, and SDK
 * stubs that succeed without doing anything. The stubs and the server's interceptor append to the
 * caller's `calls` array, so a test can check what happened and in which order. The result also
 * contains the tables and two functions with which a test plays the phone's part: changing the app
 * state and opening a link.
 */
import { type ConnectRouter, createRouterTransport, type Transport } from '@connectrpc/connect';
import type { Device } from '@/device/device';
import { LocalFiles } from '@/device/files';
import { Gallery } from '@/device/gallery';
import { type AppState, Lifecycle } from '@/device/lifecycle';
import type { AdSettings } from '@/device/sdk/ads';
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
  /**
   * True by default. It decides the permission alone: `locate` finds no position in either case.
   */
  isLocatable?: boolean;
}

/**
 * For tests: creates a phone whose storage is in memory. Records all calls to the phone, the SDKs and the
 * server in `calls`, by name.
 */
export function createFakeDevice(calls: string[], options: FakeDeviceOptions) {
  const { preferences = {}, replies = {}, backEnd = () => {}, gateway, isLocatable = true } = options;
  // `void` drops the new length that `push` returns, so the promise resolves to undefined.
  const logCall = (what: string) => async () => void calls.push(what);
  // These tables are also returned, so a test can look at what the app has stored.
  const tables = {
    preferences: tableOf(preferences),
    protected: tableOf({}),
    api_cache: tableOf(replies),
    im_user: tableOf({}),
  };
  const files = new LocalFiles(new MemoryTable());
  const stateListeners = new Set<(state: AppState) => void>();
  // Does nothing until `appLinks.listen` replaces it, so a link opened earlier is dropped.
  let linkListener = (_link: string) => {};

  // The methods borrowed from `Lifecycle.prototype` run with this object's `lifecycle` as `this`,
  // so they work with the fake `state`, `listen` and `refreshers`.
  const device = {
    gateway:
      gateway ??
      createRouterTransport(backEnd, {
        transport: {
          interceptors: [
            (next) => (call) => {
              // Recorded before the call is passed on, so calls that fail are in the list too. The
              // interceptor belongs to the router transport: calls through a `gateway` option
              // aren't recorded here.
              calls.push(call.method.name);
              return next(call);
            },
          ],
        },
      }),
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
    lifecycle: {
      state: 'resumed',
      listen(listener: (state: AppState) => void) {
        stateListeners.add(listener);
        return () => stateListeners.delete(listener);
      },
      whileVisible: Lifecycle.prototype.whileVisible,
      refreshers: new Set(),
      refreshWhenOutdated: Lifecycle.prototype.refreshWhenOutdated,
      refreshAll: Lifecycle.prototype.refreshAll,
    },
    appLinks: {
      // Keeps one listener. A second call replaces the first.
      listen: (listener: typeof linkListener) => {
        linkListener = listener;
      },
    },
    ads: {
      register: async ({ androidPrivacy }: AdSettings) => {
        const { androidId, latitude, longitude } = androidPrivacy;
        // For example, the ID `guid-1` at latitude 1 and longitude 2 is recorded as `ads for
        // guid-1 at 1, 2`.
        calls.push(`ads for ${androidId} at ${latitude}, ${longitude}`);
        return true;
      },
    },
    analytics: {
      platformVersion: logCall('analytics'),
      initialize: async () => {},
      collectPagesManually: async () => {},
    },
    crashReporting: {
      initialize: logCall('crash reporting'),
      setUserId: async ({ userId }: { userId: string }) => void calls.push(`crash user ${userId}`),
      postCatchedException: async ({ crash_message }: { crash_message: string }) =>
        void calls.push(`crash: ${crash_message}`),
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
    // Contains only the parts that tests need.
    device: device as unknown as Device,
    tables,
    enterState(state: AppState) {
      // The state is set first, so that a listener that reads `lifecycle.state` sees the new
      // value.
      device.lifecycle.state = state;
      for (const listener of stateListeners) listener(state);
    },
    // The arrow function looks up `linkListener` at each call. Returning the variable itself would
    // hand out the empty function from above.
    openLink: (link: string) => linkListener(link),
  };
}

/**
 * Stores each value as JSON text: `{ a: 1, b: 'x' }` becomes `1` under `a` and `"x"`, with its
 * quotes, under `b`.
 */
const tableOf = (values: Record<string, unknown>) =>
  new MemoryTable(new Map(Object.entries(values).map(([key, value]) => [key, JSON.stringify(value)])));
