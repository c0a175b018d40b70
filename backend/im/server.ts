/*
 * Builds the parts of the chat server around one shared `Chats` and lets the rest of the back end
 * reach them. Most methods here take numeric user ids, turn them into chat uids and hand the work
 * to a part. Phones come in through the TCP server, which works on the same chats and sessions, so
 * both ways see the same state. `listen` must have finished before `address` is of use, and
 * `close` ends the bots as well as the connections.
 */
import type { JsonObject } from '@bufbuild/protobuf';
import type { SystemAccount } from '@/api/client/systemAccounts';
import type { CmdType } from '@/api/schema/gen/im/v1/im_pb';
import { Sessions } from '../accounts/sessions';
import { imUidOf } from '../accounts/users';
import { SECOND } from '../clock';
import type { Language } from '../formatting';
import type { Listener } from '../listen';
import { type Address, formatAddress } from '../settings';
import type { Stores } from '../stores';
import { Bots } from './bots';
import { ChatFiles } from './chatFiles';
import { Chats, newMessage, type SendResult } from './chats';
import { Conversations } from './conversations';
import { History } from './history';
import { MessageActions } from './messageActions';
import type { Messenger } from './messenger';
import { PhotoSwaps } from './photoSwaps';
import { TcpServer } from './tcpServer';
import { textContent } from './textContent';

/** Starts the TCP server. For port 0, the system chooses a free port. */
export async function startImServer(
  { messenger }: { messenger: ImServer },
  address: Address,
): Promise<Listener> {
  return { port: await messenger.listen(address), close: () => messenger.close() };
}

/**
 * The instant-messaging server. Clients connect over TCP, and the rest of the back end uses the `Messenger`
 * interface.
 */
export class ImServer implements Messenger {
  readonly chats: Chats;
  readonly files: ChatFiles;
  readonly actions: MessageActions;
  readonly conversations: Conversations;
  readonly history: History;
  readonly swaps: PhotoSwaps;
  /** Sessions of TCP clients, separate from those of the gateway. */
  readonly tokens: Sessions;
  readonly bots: Bots;
  private readonly tcp: TcpServer;
  private listeningAddress = '';

  /**
   * The order matters: each part receives parts built above it, such as the actions the files, the
   * swaps the actions, and the bots the swaps. Moved up, a part would be given a field that is
   * still undefined.
   */
  constructor(backend: Stores) {
    this.chats = new Chats(backend);
    this.files = new ChatFiles(this.chats, backend);
    this.actions = new MessageActions(this.chats, this.files, backend);
    this.conversations = new Conversations(this.chats);
    this.history = new History(this.chats);
    this.swaps = new PhotoSwaps(this.chats, this.actions, backend);
    this.tokens = new Sessions(backend.store, backend.now, 'im_sessions', backend.sessions);
    this.bots = new Bots(this.chats, this.actions, this.swaps, backend);
    this.tcp = new TcpServer(this.chats, this.tokens, backend);
  }

  /** The address for clients, as host:port. Empty until the server listens. */
  get address(): string {
    return this.listeningAddress;
  }

  async listen(address: Address): Promise<number> {
    const port = await this.tcp.listen(address);
    // Uses the port that was really opened. With the requested one, port 0 would end up in the
    // address given to clients.
    this.listeningAddress = formatAddress({ ...address, port });
    return port;
  }

  close(): Promise<void> {
    // Stopped first, so that the bots aren't still at work while the connections close.
    this.bots.stop();
    return this.tcp.close();
  }

  command(userId: number, cmd: CmdType, param?: JsonObject): void {
    this.chats.commands.send(imUidOf(userId), cmd, param);
  }

  clearVisitors(userId: number): void {
    this.chats.commands.deleteVisitorCommands(imUidOf(userId));
  }

  sendSystemMessage(
    from: SystemAccount,
    toUserId: number,
    texts: Record<Language, string | JsonObject>,
    at?: number,
  ): number {
    // One message carries both languages: the Chinese content is the message itself, and the
    // English one lies inside it under `english`.
    const content = { ...contentOf(texts.zh), english: contentOf(texts.en) };
    // Message times are whole seconds: 1,999 milliseconds become 1. The comparison with undefined
    // keeps a time of 0 from counting as missing.
    const time = at === undefined ? undefined : Math.floor(at / SECOND);
    return this.chats.sendUnchecked(from, { ...newMessage(imUidOf(toUserId), content), time }).id;
  }

  isVisible(userId: number, messageId: number): boolean {
    return this.history.isVisible(imUidOf(userId), this.chats.log.getExisting(messageId));
  }

  recall(messageIds: readonly number[]): void {
    // All ids are looked up before the first message is recalled.
    this.actions.recallAll(messageIds.map((id) => this.chats.log.getExisting(id)));
  }

  disconnect(userId: number): void {
    // The sessions have to end first, because the next step closes the connections of those who
    // are logged out. The other way round, this user would still count as logged in and stay
    // connected.
    this.tokens.endAll(userId);
    this.disconnectLoggedOut();
  }

  disconnectLoggedOut(): void {
    this.tcp.disconnectLoggedOut();
  }

  /** Sends a message from this user. The same rules apply as for messages from a phone. */
  sendAs(uid: string, channelId: string, content: JsonObject): SendResult {
    return this.chats.send(uid, newMessage(channelId, content));
  }
}

/**
 * An object passes unchanged, so callers can send other kinds of content than text.
 */
const contentOf = (text: string | JsonObject): JsonObject =>
  typeof text === 'string' ? textContent(text) : text;
