import type { DescService } from '@bufbuild/protobuf';
import type { Interceptor } from '@connectrpc/connect';
import { createGrpcTransport } from '@connectrpc/connect-node';
import { afterEach, beforeEach, expect, vi } from 'vitest';
import { FaultyNetwork } from '@/api/client/FaultyNetwork';
import { navigator } from '@/app/navigation/Navigator';
import type { RootScreen } from '@/app/navigation/RootScreen';
import type { Services } from '@/app/services';
import type { LocalNotification } from '@/device/notifications';
import { TestPhone } from '@/im/client/connection/testPhone';
import { openNodeSocket } from '@/im/client/openNodeSocket';
import { memoryStores } from '@/im/client/store/memoryStores';
import { ChannelType } from '@/im/client/store/records';
import { TextContent } from '@/im/contents';
import { ImController } from '@/im/service/ImController';
import { imOf } from '@/im/service/imOf';
import { phonePorts } from '@/im/service/phonePorts';
import { TestChats } from '../../backend/im/testChats';
import { startTestApp } from './startTestApp';

/** Waits up to 15 s until the check passes, because real sockets can be slow on a busy machine. */
export const eventually = (check: () => unknown) => vi.waitFor(check, 15_000);

/** Gives unwanted effects time to happen, before the test checks that they haven't. */
export const waitForUnwantedEffects = () => new Promise((resolve) => setTimeout(resolve, 300));

/** For `connectApp`: the server never answers the conversation sync. */
export const neverSync: Interceptor = (next) => (call) =>
  call.method.name === 'Sync' ? new Promise(() => {}) : next(call);

export type Person = ReturnType<TestChats['createUser']>;
export type TestApp = Awaited<ReturnType<AppWorld['openApp']>>;

/**
 * Runs the app against the simulated back end, with a gateway and an IM server over real sockets. Only the
 * app that was opened last can call the gateway. Use `say` for messages from other people.
 */
export class AppWorld {
  private readonly apps: { im: ImController; services: Services }[] = [];

  private constructor(private readonly server: TestChats) {}

  static async start(): Promise<AppWorld> {
    return new AppWorld(await TestChats.start());
  }

  async end(): Promise<void> {
    // End the sessions. Otherwise, retries of these apps would reach the back end of the next test.
    for (const { services } of this.apps) {
      void services.currentUser.session.end(() => {});
      await services.currentUser.setToken('');
    }
    await Promise.all(this.apps.map(({ im }) => im.connection.disconnect()));
    await this.server.end();
  }

  get backend() {
    return this.server.backend;
  }

  person(nickname = ''): Person {
    const person = this.server.createUser();
    const { users } = this.backend;
    users.patch(person.id, { profile: { ...users.get(person.id)!.profile, nickname } });
    return person;
  }

  /** Sends a text message from one person to another person or to a group. */
  say(from: Person, to: Pick<Person, 'uid'>, text: string) {
    return this.backend.messenger.sendAs(from.uid, to.uid, {
      type: TextContent.type,
      text: { content: text },
    });
  }

  /** The moderators confirm that the person's profile picture shows their face. */
  approveFace({ id }: Person): void {
    const { users, reviews } = this.backend;
    users.patch(id, { checkedAvatar: users.get(id)!.profile.avatar });
    reviews.decide('face', id, true);
  }

  /** Returns a gateway client that is logged in as this person, but doesn't belong to the app under test. */
  client<S extends DescService>(service: S, { session }: Person) {
    return this.server.client(service, session);
  }

  connectOtherDevice(person: Person) {
    const token = this.backend.messenger.tokens.start(person.id);
    return this.server.join({ ...person, token, deviceID: 'another phone' });
  }

  /** Starts the app with this person logged in, and waits until it has synced the chats. */
  async startApp(person: Person, options?: Parameters<AppWorld['openApp']>[1]) {
    const app = await this.connectApp(person, options);
    await eventually(() => expect(app.im.firstSync).not.toBe('underway'));
    return app;
  }

  /** Like `startApp`, but returns while the first sync may still be running. */
  async connectApp(person: Person, options?: Parameters<AppWorld['openApp']>[1]) {
    const app = await this.openApp(person, options);
    await app.im.ensureStarted();
    await eventually(() => expect(app.im.connection.isSessionReady()).toBe(true));
    return app;
  }

  /**
   * Starts the app with this person logged in, but doesn't connect it to the IM server. `phoneStorage`
   * contains the data of an earlier run. With `offline`, neither the gateway nor the IM server can be
   * reached. `interceptors` can delay or fail calls of the gateway.
   */
  async openApp(
    person: Person,
    { phoneStorage = new PhoneStorage(), offline = false, interceptors = [] as Interceptor[] } = {},
  ) {
    const { id, uid } = person;
    const baseUrl = offline ? 'http://127.0.0.1:1' : this.server.gateway;
    const network = new FaultyNetwork();
    const app = await startTestApp({
      gateway: createGrpcTransport({ baseUrl, interceptors: [network.interceptor, ...interceptors] }),
      preferences: {
        ...(await phoneStorage.preferences()),
        token: this.backend.sessions.start(id),
        user_status: 4,
      },
      replies: { profile: { userId: id, imUid: uid } },
    });
    phoneStorage.tables = app.tables;
    const { services } = app;
    services.root = { showsSplashAd: false } as RootScreen;
    const phone = new TestPhone();
    if (offline) phone.network = ['none'];
    const { preferences } = phonePorts(services);
    const ports = { ...phone.ports, preferences, openSocket: openNodeSocket };
    const im = imOf(services, () => new ImController(services, ports, phoneStorage.stores));
    this.apps.push({ im, services });
    const logIn = async (next: Person) => {
      await services.currentUser.setToken(this.backend.sessions.start(next.id));
      await services.currentUser.refreshCurrentUserIfSet();
    };
    return { ...app, im, network, phone, ...recordNotifications(services), logIn };
  }
}

/** Replaces the phone's notifications. Returns those that the user can see, and the number on the app's icon. */
function recordNotifications(services: Services) {
  const notifications: LocalNotification[] = [];
  const shown = { badge: 0 };
  Object.assign(services.notifications, {
    show: async (notification: LocalNotification) => notifications.push(notification) > 0,
    clear: async (about = '') => {
      const remaining = notifications.filter(({ payload }) => !payload.includes(about));
      notifications.splice(0, notifications.length, ...remaining);
    },
    setBadge: async (count: number) => {
      shown.badge = count;
    },
  });
  return { notifications, shown };
}

/** Closes the layers of earlier tests, and registers the login page, which opens when the user logs out. */
export function resetNavigator(): void {
  navigator.pages.register([{ name: '/login_login_main', load: async () => ({ default: () => null }) }]);
  for (const layer of navigator.openLayers) navigator.close(layer);
}

/**
 * Moves the app to the foreground or the background without running the lifecycle listeners, so that the app
 * stays connected.
 */
export const setAppState = ({ device }: Services, state: 'resumed' | 'hidden') =>
  Object.assign(device.lifecycle, { state });

export const chatWith = ({ uid }: Person) => ({ channelId: uid, channelType: ChannelType.person });

export async function chatListOf({ im }: TestApp) {
  const conversations = await im.conversations.getAll();
  return conversations.map(({ channelId, unreadCount, lastMessage }) => ({
    channelId,
    text: (lastMessage?.body as TextContent | undefined)?.text,
    unreadCount,
  }));
}

export const untilConnected = ({ im }: TestApp) =>
  eventually(() => expect(im.connection.isSessionReady()).toBe(true));

export async function loseNetwork({ im, phone }: TestApp): Promise<void> {
  phone.network = ['none'];
  await eventually(() => expect(im.networkOffline).toBe(true));
}

/** Reconnects the phone, and waits for the conversation sync. */
export async function restoreNetwork({ im, phone }: TestApp): Promise<void> {
  const { syncCount } = im;
  phone.network = ['wifi'];
  await eventually(() => expect(im.syncCount).toBeGreaterThan(syncCount));
}

/** The back end of the current test, and two of its users. */
export let world: AppWorld;
export let ann: Person;
export let ben: Person;

/** Starts a new back end before each test, and stops it afterwards. */
export function startWorldForEachTest(): void {
  vi.setConfig({ testTimeout: 30_000 });
  beforeEach(async () => {
    resetNavigator();
    world = await AppWorld.start();
    ann = world.person('安');
    ben = world.person('本');
  });
  afterEach(async () => {
    vi.restoreAllMocks();
    await world.end();
  });
}

/** The data on a phone that survives a restart of the app. */
export class PhoneStorage {
  readonly stores = memoryStores();
  tables?: Awaited<ReturnType<typeof startTestApp>>['tables'];

  async preferences(): Promise<Record<string, unknown>> {
    const texts = [...((await this.tables?.preferences.readAll()) ?? [])];
    const secrets = [...((await this.tables?.protected.readAll()) ?? [])];
    return Object.fromEntries([...texts, ...secrets].map(([key, text]) => [key, JSON.parse(text)]));
  }
}
