import { Channel, Conversation, PullMode } from '@/api/schema/gen/im/v1/im_pb';
import { memoryPreferences } from '@/im/client/connection/testPhone';
import { ImClient } from '@/im/client/ImClient';
import { ImOptions } from '@/im/client/ImOptions';
import type { ImApi } from '@/im/client/messages/ImApi';
import { openNodeSocket } from '@/im/client/openNodeSocket';
import type { ImPorts, ImSocket } from '@/im/client/ports';
import { memoryStores } from '@/im/client/store/memoryStores';
import { type MessageRecord, MessageStatus } from '@/im/client/store/records';
import type { OpenStore, StorePort } from '@/im/client/store/StorePort';
import { ImageContent, type MessageContent, TextContent } from '@/im/contents';
import type { TestBackend } from '../testBackend';
import { PhoneClock } from './phoneClock';
import type { Login } from './testClient';

/** A user stops writing while this many messages are still being sent. */
const MAX_PENDING = 100;
const MAX_UPLOAD_TIME_MS = 20;
const UPLOAD_FAILURE_RATE = 0.05;

/** The app's calls to the gateway. A failed call resolves to undefined, as in the app. */
export function gatewayApi(server: TestBackend, session: string, random: () => number): ImApi {
  const conversation = server.client(Conversation, session);
  const channel = server.client(Channel, session);
  const orNothing = <T>(answer: Promise<T>) => answer.catch(() => undefined);
  return {
    syncConversations: (lastMsgSeqs) =>
      orNothing(
        conversation
          .sync({ lastMsgSeqs, msgCount: 200, onlyUnread: lastMsgSeqs !== '' })
          .then((reply) => reply.list),
      ),
    syncChannelMessages: ({ start, end, direction, ...range }) =>
      orNothing(
        channel
          .syncMsg({
            ...range,
            startMessageSeq: BigInt(start),
            endMessageSeq: BigInt(end),
            pullMode: direction === 'newer' ? PullMode.PullModeUp : PullMode.PullModeDown,
          })
          .then((reply) => reply.messages),
      ),
    syncMessageExtras: async () => [],
    uploadAttachment: async ({ body }) => {
      await new Promise((resolve) => setTimeout(resolve, MAX_UPLOAD_TIME_MS * random()));
      if (random() < UPLOAD_FAILURE_RATE) throw new Error('The upload broke');
      if (body.type !== ImageContent.type) return { failedWith: MessageStatus.failed };
      return { content: { ...body, url: `https://media/${body.localPath}` } };
    },
  };
}

/** One run of the app's process. After `kill`, no timer fires, and nothing is sent or stored. */
class AppProcess {
  isDead = false;
  readonly clock = new PhoneClock();
  private readonly sockets = new Set<ImSocket>();

  kill(): void {
    this.isDead = true;
    this.clock.stop();
    for (const socket of this.sockets) socket.close();
  }

  async openSocket(host: string, port: number): Promise<ImSocket> {
    const socket = await this.whileAlive(openNodeSocket(host, port));
    this.sockets.add(socket);
    return {
      listen: (listeners) =>
        socket.listen({
          ...listeners,
          data: (chunk) => {
            this.clock.recordTraffic();
            listeners.data(chunk);
          },
        }),
      write: (bytes) => {
        this.clock.recordTraffic();
        return this.whileAlive(socket.write(bytes));
      },
      close: () => socket.close(),
    };
  }

  /** Wraps the database so that no call has an effect after `kill`. */
  storeOf(openStore: OpenStore): OpenStore {
    return async (uid, schemaVersion) => {
      const opened = await openStore(uid, schemaVersion);
      const { store } = opened;
      const call: StorePort['call'] = (name, ...args) =>
        this.isDead ? new Promise(() => {}) : this.whileAlive(store.call(name, ...args));
      return { ...opened, store: { call, close: () => store.close(), closed: store.closed } };
    };
  }

  private async whileAlive<T>(work: Promise<T>): Promise<T> {
    const result = await work;
    return this.isDead ? new Promise(() => {}) : result;
  }
}

/** The real chat client on a simulated phone. Its database and preferences survive when the app is killed. */
export class ChaosPhone {
  im!: ImClient;
  /** The `clientMsgNo` of each message in the client's `newMessages` events, including duplicates. */
  readonly announced: string[] = [];
  /** `clientMsgNo` of the messages that are still being sent. */
  private readonly pending = new Set<string>();
  private process!: AppProcess;
  private readonly openStore = memoryStores();
  private readonly preferences = memoryPreferences();

  constructor(
    readonly login: Login,
    private readonly address: string,
    private readonly api: ImApi,
    private readonly random: () => number,
  ) {}

  /** Opens the app: for the first time, or again after `kill`. */
  async start(): Promise<void> {
    const process = new AppProcess();
    this.process = process;
    const ports: ImPorts = {
      openSocket: (host, port) => process.openSocket(host, port),
      clock: process.clock,
      random: this.random,
      randomBytes: (length) => crypto.getRandomValues(new Uint8Array(length)),
      networkKinds: async () => ['wifi'],
      preferences: this.preferences,
      log: {
        debug: () => {},
        error: (text) => {
          if (!process.isDead) console.error(text);
        },
      },
    };
    this.im = new ImClient(ports, process.storeOf(this.openStore), this.api);
    this.im.events.newMessages.add('test', (messages) => {
      this.announced.push(...messages.map((message) => message.clientMsgNo));
    });
    this.pending.clear();
    this.im.events.messageStored.add('test', ({ clientMsgNo }) => {
      this.pending.add(clientMsgNo);
    });
    this.im.events.messageRefreshed.add('test', ({ clientMsgNo, status }) => {
      if (status !== MessageStatus.sending) this.pending.delete(clientMsgNo);
    });
    await this.im.setup(new ImOptions(this.login.uid, this.login.token, this.address));
    void this.im.connection.connect();
  }

  kill(): void {
    this.process.kill();
  }

  async sendText(text: string, to: string): Promise<void> {
    await this.send(TextContent.create({ text }), to);
  }

  async sendPhoto(name: string, to: string): Promise<void> {
    await this.send(ImageContent.create({ localPath: name }), to);
  }

  private async send(content: MessageContent, channelId: string): Promise<void> {
    await this.untilFewPending();
    await this.im.messages.sendMessage(content, { channelId, channelType: 1 });
  }

  private async untilFewPending(): Promise<void> {
    while (this.pending.size >= MAX_PENDING) await new Promise((resolve) => setImmediate(resolve));
  }

  /** Loads a whole chat by scrolling from the newest message to the first. */
  async loadWholeChat(channelId: string): Promise<MessageRecord[]> {
    const chat: MessageRecord[] = [];
    for (let hasMore = true; hasMore; ) {
      const page = await this.im.messages.syncChannelMessages(
        { channelId },
        { orderSeq: chat[0]?.orderSeq ?? 0 },
      );
      chat.unshift(...page.messages);
      hasMore = page.hasMore && page.messages.length > 0;
      await new Promise((resolve) => setImmediate(resolve));
    }
    return chat;
  }
}
