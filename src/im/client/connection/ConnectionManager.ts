import type { ImOptions } from '../ImOptions';
import { Listeners } from '../messages/Listeners';
import type { ImPorts, NetworkKind, Timer } from '../ports';
import type { MessageRecord } from '../store/records';
import {
  ACCEPTED,
  type DisconnectPacket,
  PacketType,
  type RecvPacket,
  type SendackPacket,
} from '../wire/packets';
import { type AttemptListener, ConnectionAttempt } from './ConnectionAttempt';
import { loadDeviceId } from './deviceId';
import type { ConnectionHooks } from './hooks';
import { errorType, logFailure } from './logFailure';
import { Network } from './Network';
import { ReceiveQueue } from './ReceiveQueue';
import { Reconnect } from './Reconnect';
import { SendQueue } from './SendQueue';
import { type ConnectionInfo, ConnectionStatus } from './status';

const WATCH_INTERVAL = 1_000;
/** After this long in the background, the server may have dropped the connection without a word. */
const LONG_AWAY = 30_000;
/** Before the second conversation sync, when the first one has failed. Each later one waits twice as long, up to this. */
const SYNC_AGAIN_AFTER = 15_000;
const LONGEST_SYNC_PAUSE = 60_000;

/** What follows the loss of a connection. */
type Then = 'reconnect' | 'await network' | 'give up';

/** Keeps the one connection of the signed-in account: makes it, watches it, and makes it again. */
export class ConnectionManager implements AttemptListener {
  /** A `ConnectionStatus`, and the server's reason for it where it gave one. */
  readonly statusChanged: Listeners<[status: number, reasonCode?: number, info?: ConnectionInfo]>;
  /** Grows whenever a connection is given up, so that work that began before can tell. */
  generation = 0;
  private attempt?: ConnectionAttempt;
  private background = false;
  private backgroundSince = 0;
  /** In the background, on a phone that hears of new messages by other ways. */
  private resting = false;
  /** Runs as long as a connection is wanted. */
  private watchTimer?: Timer;
  private watching = false;
  /** The look at the network after a return to the app; it decides whether the old connection goes on. */
  private returnCheck?: object;
  private readonly network: Network;
  private readonly sends: SendQueue;
  private readonly received: ReceiveQueue;
  private readonly reconnect: Reconnect;

  constructor(
    private readonly ports: ImPorts,
    private readonly options: () => ImOptions,
    private readonly hooks: ConnectionHooks,
  ) {
    this.network = new Network(ports);
    this.sends = new SendQueue(ports, hooks, () => this.lose(this.attempt, 'sendack_timeout'));
    this.received = new ReceiveQueue(hooks, ports.log);
    this.reconnect = new Reconnect(ports, () => void this.connect());
    this.statusChanged = new Listeners(ports.log, 'Connection status listener');
  }

  get offline(): boolean {
    return this.network.offline;
  }

  isSessionReady(): boolean {
    return this.attempt?.isReady() === true && !this.returnCheck;
  }

  notifyStatus(status: number, reasonCode?: number): void {
    const info = this.attempt?.isReady() ? { nodeId: this.attempt.nodeId } : undefined;
    this.statusChanged.notify(status, reasonCode, info);
  }

  /** Does nothing when a connection exists or is being made. */
  async connect(): Promise<void> {
    const { uid, token, address, addressProvider } = this.options();
    if (!uid || !token) return this.stop();
    if (this.resting || !(address || addressProvider)) return;
    this.startWatch();
    if (this.attempt && !this.attempt.isCurrent()) this.tearDown();
    if (this.attempt || this.returnCheck) return;

    this.reconnect.cancel();
    const attempt = new ConnectionAttempt(this.generation, this.options, this.ports, this);
    this.attempt = attempt;
    this.sends.keepOnly(uid);
    this.notifyStatus(ConnectionStatus.connecting);
    try {
      await this.open(attempt);
    } catch (error) {
      this.lose(attempt, `connect_error:${errorType(error)}`);
    }
  }

  /** With `logout`, the account leaves too: unsent messages fail and its database is closed. */
  async disconnect(logout: boolean): Promise<void> {
    this.stop();
    this.notifyStatus(ConnectionStatus.lost);
    if (!logout) return;
    this.sends.failAll();
    await this.hooks.onLogout();
  }

  /**
   * The connection stays open in the background, for as long as the phone lets it. What was still going up when the
   * phone was put away leaves over it. Only who `listens` there makes it again after a loss: nobody else would tell the
   * user of what comes then.
   */
  setBackground(background: boolean, listens = false): void {
    if (background === this.background) return;
    const now = this.ports.clock.now();
    this.background = background;
    this.resting = background && !listens;
    this.returnCheck = undefined;
    this.sends.setCounting(!background && !this.offline);
    if (background) {
      this.backgroundSince = now;
      if (this.resting) this.reconnect.cancel();
      return;
    }
    const away = now - this.backgroundSince;
    if (away < 0 || away >= LONG_AWAY) this.tearDown();
    const { uid, token } = this.options();
    if (!uid || !token) return;
    this.startWatch();
    void this.checkAfterReturn();
  }

  /** Sends a stored message, or one with the no-persist flag that has no row. */
  enqueueSend(message: MessageRecord): void {
    this.sends.add(message, this.options().uid);
    if (this.isSessionReady()) void this.sends.flush(this.attempt!);
    else void this.connect();
  }

  /** Nobody wants these to arrive any more. */
  cancelSends(isUnwanted: (message: MessageRecord) => boolean): void {
    this.sends.cancel(isUnwanted);
  }

  onAccepted(attempt: ConnectionAttempt): void {
    this.reconnect.onSuccess();
    this.notifyStatus(ConnectionStatus.connected, ACCEPTED);
    if (!attempt.isCurrent()) return;
    void this.sends.flush(attempt);
    void logFailure(this.ports.log, 'Send result persistence retry failed: ', () =>
      this.hooks.afterConnect(),
    );
    void this.syncConversations(attempt);
  }

  onRejected(attempt: ConnectionAttempt, reasonCode: number): void {
    this.lose(attempt, 'handshake_rejected', 'give up', reasonCode);
  }

  onBroken(attempt: ConnectionAttempt, reason: string): void {
    this.lose(attempt, reason);
  }

  onMessages(attempt: ConnectionAttempt, packets: RecvPacket[]): void {
    this.received.add(attempt, packets);
  }

  onPacket(packet: SendackPacket | DisconnectPacket): void {
    if (packet.type === PacketType.disconnect) void this.leave(packet.reasonCode);
    else {
      this.sends.onSendack(packet);
      void this.sends.flush(this.attempt!);
    }
  }

  private async open(attempt: ConnectionAttempt): Promise<void> {
    this.applyNetwork(await attempt.whileCurrent(this.network.query()), false);
    if (this.offline) return this.lose(attempt, 'no_network', 'await network');
    const { address, addressProvider } = this.options();
    const target = addressProvider ? await attempt.whileCurrent(addressProvider()) : address;
    const deviceId = await attempt.whileCurrent(loadDeviceId(attempt.uid, this.ports));
    await attempt.open(target, deviceId);
  }

  /** Until it succeeds, the phone lacks what happened while it was away. */
  private async syncConversations(attempt: ConnectionAttempt, pause = SYNC_AGAIN_AFTER): Promise<void> {
    if (!attempt.isCurrent()) return;
    const { log, clock } = this.ports;
    try {
      await this.hooks.syncConversations(() => {
        if (attempt.isCurrent()) this.notifyStatus(ConnectionStatus.synced);
      });
    } catch (error) {
      if (!attempt.isCurrent()) return;
      log.error(`Conversation sync failed: ${errorType(error)}`);
      const next = Math.min(pause * 2, LONGEST_SYNC_PAUSE);
      clock.setTimeout(() => void this.syncConversations(attempt, next), pause);
    }
  }

  /** The server ended the session. */
  private async leave(reasonCode: number): Promise<void> {
    await logFailure(this.ports.log, 'IM logout failed: ', () => this.disconnect(true));
    this.notifyStatus(ConnectionStatus.kicked, reasonCode);
  }

  private lose(
    attempt: ConnectionAttempt | undefined,
    reason: string,
    then: Then = 'reconnect',
    reasonCode?: number,
  ): void {
    if (!attempt?.isCurrent()) return;
    this.ports.log.debug(`IM transport lost: ${reason}, generation=${attempt.generation}`);
    if (then === 'give up') this.stop();
    else this.tearDown();
    if (then === 'reconnect') this.scheduleReconnect();
    this.notifyStatus(
      then === 'await network' ? ConnectionStatus.offline : ConnectionStatus.lost,
      reasonCode,
    );
    this.sends.failExhausted();
  }

  private tearDown(): void {
    this.generation++;
    this.returnCheck = undefined;
    this.attempt?.close();
    this.attempt = undefined;
    this.sends.release();
  }

  /** No connection is wanted until the next `connect`. */
  private stop(): void {
    this.ports.clock.clearInterval(this.watchTimer);
    this.watchTimer = undefined;
    this.reconnect.cancel();
    this.tearDown();
  }

  private scheduleReconnect(): void {
    if (this.watchTimer && !this.resting && !this.offline) this.reconnect.schedule();
  }

  private startWatch(): void {
    this.watchTimer ??= this.ports.clock.setInterval(() => void this.watchNetwork(), WATCH_INTERVAL);
  }

  private async watchNetwork(): Promise<void> {
    if (this.watching || this.resting || this.returnCheck) return;
    this.watching = true;
    const { generation } = this;
    try {
      const kinds = await this.network.query();
      if (generation === this.generation && !this.resting) this.followNetwork(kinds);
    } catch (error) {
      this.ports.log.debug(`Network check failed: ${errorType(error)}`);
    }
    this.watching = false;
  }

  private followNetwork(kinds: readonly NetworkKind[]): void {
    this.applyNetwork(kinds, true);
    if (this.offline) {
      this.lose(this.attempt, 'network_offline', 'await network');
      this.reconnect.cancel();
    } else if (this.network.settled) {
      this.network.forgetChange();
      if (this.attempt && !this.attempt.isReady()) return; // it is being made over the new network
      this.tearDown();
      void this.connect();
    } else if (!this.network.changed && !this.attempt) {
      this.scheduleReconnect();
    }
  }

  private applyNetwork(kinds: readonly NetworkKind[], watching: boolean): void {
    const wasOffline = this.offline;
    this.network.apply(kinds, watching);
    if (this.network.changed) this.reconnect.cancel();
    this.sends.setCounting(!this.background && !this.offline);
    if (this.offline === wasOffline) return;
    if (!this.offline)
      this.notifyStatus(this.isSessionReady() ? ConnectionStatus.connected : ConnectionStatus.connecting);
    else if (!this.attempt) this.notifyStatus(ConnectionStatus.offline);
  }

  /** Back in front: goes on with the connection if the phone is still where it was. */
  private async checkAfterReturn(): Promise<void> {
    const check = {};
    this.returnCheck = check;
    try {
      const kinds = await this.network.query();
      if (this.returnCheck !== check) return;
      this.returnCheck = undefined;
      this.resumeOver(kinds);
    } catch (error) {
      this.ports.log.debug(`Foreground network check failed: ${errorType(error)}`);
      if (this.returnCheck !== check) return;
      this.tearDown();
      void this.connect();
    }
  }

  private resumeOver(kinds: readonly NetworkKind[]): void {
    const before = this.network.kinds;
    const { generation } = this;
    this.applyNetwork(kinds, false);
    if (generation !== this.generation || this.background) return;
    if (this.offline) {
      if (this.attempt) this.lose(this.attempt, 'foreground_offline', 'await network');
      else this.notifyStatus(ConnectionStatus.offline);
      return;
    }
    if (this.attempt && this.network.kinds !== before) this.tearDown();
    if (this.isSessionReady()) void this.sends.flush(this.attempt!);
    else void this.connect();
  }
}
