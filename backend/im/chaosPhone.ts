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
import type { Random } from '../seed/random';
import type { TestBackend } from '../testBackend';
import { PhoneClock } from './phoneClock';
import type { ChatUser } from './testChats';

/** A user stops writing while this many messages are still being sent. */
const MAX_PENDING = 100;
const MAX_UPLOAD_TIME_MS = 20;
const UPLOAD_FAILURE_RATE = 0.05;

/** The app's calls to the gateway. A failed call resolves to undefined, as in the app. */
function gatewayApi(server: TestBackend, session: string, random: Random): ImApi {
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
      await new Promise((resolve) => setTimeout(resolve, MAX_UPLOAD_TIME_MS * random.next()));
      if (random.chance(UPLOAD_FAILURE_RATE)) throw new Error('The upload broke');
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
  private im!: ImClient;
  /** The `clientMsgNo` of each message in the client's `newMessages` events, including duplicates. */
  readonly announced: string[] = [];
  /** The `clientMsgNo` of each message that the user had to resend manually. */
  readonly resent = new Set<string>();
  /** `clientMsgNo` of the messages that are still being sent. */
  private readonly pending = new Set<string>();
  private process!: AppProcess;
  private readonly openStore = memoryStores();
  private readonly preferences = memoryPreferences();
  private readonly api: ImApi;

  constructor(
    server: TestBackend,
    /** The address of the IM server. */
    private readonly address: string,
    readonly user: ChatUser,
    /** The uid of the other user in the chat. */
    private readonly partner: string,
    private readonly random: Random,
  ) {
    this.api = gatewayApi(server, user.session, random);
  }

  /** Opens the app: for the first time, or again after `kill`. */
  async start(): Promise<void> {
    const process = new AppProcess();
    this.process = process;
    const ports: ImPorts = {
      openSocket: (host, port) => process.openSocket(host, port),
      clock: process.clock,
      random: () => this.random.next(),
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
    await this.im.setup(new ImOptions(this.user.uid, this.user.token, this.address));
    void this.im.connection.connect();
  }

  kill(): void {
    this.process.kill();
  }

  sendText(text: string): Promise<void> {
    return this.send(TextContent.create({ text }));
  }

  sendPhoto(name: string): Promise<void> {
    return this.send(ImageContent.create({ localPath: name }));
  }

  /**
   * Scrolls through the whole chat and resends failed messages, as a user would with a good connection. Returns
   * the chat as it was before.
   */
  async resendFailed(): Promise<MessageRecord[]> {
    const chat = await this.loadWholeChat();
    for (const message of chat) {
      if (message.status !== MessageStatus.failed) continue;
      this.resent.add(message.clientMsgNo);
      await this.im.messages.resend(message).catch(() => {});
    }
    return chat;
  }

  private async send(content: MessageContent): Promise<void> {
    while (this.pending.size >= MAX_PENDING) await new Promise((resolve) => setImmediate(resolve));
    await this.im.messages.sendMessage(content, { channelId: this.partner, channelType: 1 });
  }

  /** Loads the chat page by page, from the newest message to the first. */
  private async loadWholeChat(): Promise<MessageRecord[]> {
    const chat: MessageRecord[] = [];
    for (let hasMore = true; hasMore; ) {
      const page = await this.im.messages.syncChannelMessages(
        { channelId: this.partner },
        { orderSeq: chat[0]?.orderSeq ?? 0 },
      );
      chat.unshift(...page.messages);
      hasMore = page.hasMore && page.messages.length > 0;
      await new Promise((resolve) => setImmediate(resolve));
    }
    return chat;
  }
}
