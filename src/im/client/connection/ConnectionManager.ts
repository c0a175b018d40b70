import type { ImOptions } from '../ImOptions';
import { Listeners } from '../messages/Listeners';
import type { ImPorts, NetworkKind } from '../ports';
import type { MessageRecord } from '../store/records';
import {
  ACCEPTED,
  type DisconnectPacket,
  PacketType,
  type RecvPacket,
  type SendackPacket,
} from '../wire/packets';
import { type AttemptListener, ConnectionAttempt } from './ConnectionAttempt';
import type { ConnectionHooks } from './ConnectionHooks';
import { type ConnectionInfo, ConnectionStatus } from './ConnectionStatus';
import { loadDeviceId } from './loadDeviceId';
import { errorType, logFailure } from './logFailure';
import { Network, type NetworkCheck } from './Network';
import { ReceiveQueue } from './ReceiveQueue';
import { Reconnect } from './Reconnect';
import { SendQueue } from './SendQueue';
import { syncWithRetries } from './syncWithRetries';

/**
 * If the app was in the background for longer than this, the server may have silently closed the connection.
 */
const MAX_BACKGROUND_MS = 30_000;

/** While the app is `paused` in the background, the client doesn't reconnect if the connection is lost. */
type AppState = 'foreground' | 'background' | 'paused';
type ReactionToLoss = 'reconnect' | 'wait for network' | 'give up';

/**
 * Maintains the IM connection of the signed-in account, and reconnects after a loss or a change of network.
 */
export class ConnectionManager implements AttemptListener {
  readonly statusChanged: Listeners<[status: ConnectionStatus, reasonCode?: number, info?: ConnectionInfo]>;
  /**
   * Increases whenever a connection is closed, so that asynchronous work can tell if its connection is gone.
   */
  generation = 0;
  private attempt?: ConnectionAttempt;
  private appState: AppState = 'foreground';
  private backgroundSince = 0;
  /** The network check that runs when the app returns to the foreground. Undefined at other times. */
  private returnCheck?: Promise<readonly NetworkKind[]>;
  private readonly network: Network;
  private readonly sendQueue: SendQueue;
  private readonly receiveQueue: ReceiveQueue;
  private readonly reconnect: Reconnect;

  constructor(
    private readonly ports: ImPorts,
    private readonly options: () => ImOptions,
    private readonly hooks: ConnectionHooks,
  ) {
    this.network = new Network(ports);
    this.sendQueue = new SendQueue(ports, hooks, () => this.handleLoss(this.attempt, 'sendack_timeout'));
    this.receiveQueue = new ReceiveQueue(hooks, ports.log);
    this.reconnect = new Reconnect(ports, () => void this.connect());
    this.statusChanged = new Listeners(ports.log, 'Connection status listener');
  }

  get isOffline(): boolean {
    return this.network.isOffline;
  }

  isSessionReady(): boolean {
    return this.attempt?.isReady() === true && !this.returnCheck;
  }

  notifyStatus(status: ConnectionStatus, reasonCode?: number): void {
    const info = this.attempt?.isReady() ? { nodeId: this.attempt.nodeId } : undefined;
    this.statusChanged.notify(status, reasonCode, info);
  }

  /** Connects to the server, unless the client is already connected or connecting. */
  async connect(): Promise<void> {
    const { uid, token, address, addressProvider } = this.options();
    if (!uid || !token) return this.stop();
    if (this.isPaused || !(address || addressProvider)) return;
    this.network.startChecks(() => this.checkNetwork());
    if (this.attempt && !this.attempt.isCurrent()) this.tearDown();
    if (this.attempt || this.returnCheck) return;

    this.reconnect.cancel();
    const attempt = new ConnectionAttempt(this.generation, this.options, this.ports, this);
    this.attempt = attempt;
    this.sendQueue.removeOtherAccounts(uid);
    this.notifyStatus(ConnectionStatus.connecting);
    try {
      await this.open(attempt);
    } catch (error) {
      this.handleLoss(attempt, `connect_error:${errorType(error)}`);
    }
  }

  /**
   * Closes the connection. With `isLogout`, also marks unsent messages as failed and closes the account's
   * database.
   */
  async disconnect({ isLogout = false } = {}): Promise<void> {
    this.stop();
    this.notifyStatus(ConnectionStatus.lost);
    if (!isLogout) return;
    this.sendQueue.failAll();
    await this.hooks.onLogout();
  }

  /**
   * Call this when the app enters or leaves the background. An existing connection stays open in the
   * background, so that pending messages can still be sent. If the connection is lost, the client reconnects
   * only with `keepConnection`.
   */
  setBackground(background: boolean, { keepConnection = false } = {}): void {
    const wasInBackground = this.appState !== 'foreground';
    if (background === wasInBackground) return;
    this.returnCheck = undefined;
    if (background) this.onBackground(keepConnection ? 'background' : 'paused');
    else this.onForeground();
  }

  /**
   * Sends a message once the client is connected. Messages without the flag `noPersist` must already be
   * stored in the database.
   */
  enqueueSend(message: MessageRecord): void {
    this.sendQueue.add(message, this.options().uid);
    this.flushOrConnect();
  }

  cancelSends(shouldCancel: (message: MessageRecord) => boolean): void {
    this.sendQueue.cancel(shouldCancel);
  }

  onAccepted(attempt: ConnectionAttempt): void {
    this.reconnect.onSuccess();
    this.notifyStatus(ConnectionStatus.connected, ACCEPTED);
    if (!attempt.isCurrent()) return;
    void this.sendQueue.flush(attempt);
    void logFailure(this.ports.log, 'Send result persistence retry failed: ', () => this.hooks.onConnected());
    void syncWithRetries(attempt, () => this.syncConversations(attempt), this.ports);
  }

  onRejected(attempt: ConnectionAttempt, reasonCode: number): void {
    this.handleLoss(attempt, 'handshake_rejected', 'give up', reasonCode);
  }

  onLost(attempt: ConnectionAttempt, reason: string): void {
    this.handleLoss(attempt, reason);
  }

  onMessages(attempt: ConnectionAttempt, packets: RecvPacket[]): void {
    this.receiveQueue.add(attempt, packets);
  }

  onPacket(packet: SendackPacket | DisconnectPacket): void {
    if (packet.type === PacketType.disconnect) {
      void this.onKicked(packet.reasonCode);
    } else {
      this.sendQueue.onSendack(packet);
      void this.sendQueue.flush(this.attempt!);
    }
  }

  /** Sends the pending messages now if the client is connected, and otherwise as soon as it is. */
  private flushOrConnect(): void {
    if (this.isSessionReady()) void this.sendQueue.flush(this.attempt!);
    else void this.connect();
  }

  private get isPaused(): boolean {
    return this.appState === 'paused';
  }

  private onBackground(state: 'background' | 'paused'): void {
    this.appState = state;
    this.backgroundSince = this.ports.clock.now();
    this.updateSendTimeouts();
    if (state === 'paused') this.reconnect.cancel();
  }

  private onForeground(): void {
    this.appState = 'foreground';
    this.updateSendTimeouts();
    const backgroundMs = this.ports.clock.now() - this.backgroundSince;
    const wasClockSetBack = backgroundMs < 0;
    if (wasClockSetBack || backgroundMs >= MAX_BACKGROUND_MS) this.tearDown();
    const { uid, token } = this.options();
    if (!uid || !token) return;
    this.network.startChecks(() => this.checkNetwork());
    void this.checkNetworkAfterReturn();
  }

  private updateSendTimeouts(): void {
    this.sendQueue.setTimeoutsRunning(this.appState === 'foreground' && !this.isOffline);
  }

  private async open(attempt: ConnectionAttempt): Promise<void> {
    this.applyNetwork(await attempt.whileCurrent(this.network.query()), 'immediate');
    if (this.isOffline) return this.handleLoss(attempt, 'no_network', 'wait for network');
    const { address, addressProvider } = this.options();
    const target = addressProvider ? await attempt.whileCurrent(addressProvider()) : address;
    const deviceId = await attempt.whileCurrent(loadDeviceId(attempt.uid, this.ports));
    await attempt.open(target, deviceId);
  }

  private async syncConversations(attempt: ConnectionAttempt): Promise<void> {
    await this.hooks.syncConversations(() => {
      if (attempt.isCurrent()) this.notifyStatus(ConnectionStatus.synced);
    });
  }

  /** Logs out because the server has ended the session. */
  private async onKicked(reasonCode: number): Promise<void> {
    await logFailure(this.ports.log, 'IM logout failed: ', () => this.disconnect({ isLogout: true }));
    this.notifyStatus(ConnectionStatus.kicked, reasonCode);
  }

  private handleLoss(
    attempt: ConnectionAttempt | undefined,
    reason: string,
    reaction: ReactionToLoss = 'reconnect',
    reasonCode?: number,
  ): void {
    if (!attempt?.isCurrent()) return;
    this.ports.log.debug(`IM transport lost: ${reason}, generation=${attempt.generation}`);
    if (reaction === 'give up') this.stop();
    else this.tearDown();
    if (reaction === 'reconnect') this.scheduleReconnect();
    const status = reaction === 'wait for network' ? ConnectionStatus.offline : ConnectionStatus.lost;
    this.notifyStatus(status, reasonCode);
    this.sendQueue.failExhausted();
  }

  private tearDown(): void {
    this.generation++;
    this.returnCheck = undefined;
    this.attempt?.close();
    this.attempt = undefined;
    this.sendQueue.onDisconnected();
  }

  private replaceConnection(): void {
    this.tearDown();
    void this.connect();
  }

  /** Disconnects until `connect` is called again. */
  private stop(): void {
    this.network.stopChecks();
    this.reconnect.cancel();
    this.tearDown();
  }

  private scheduleReconnect(): void {
    if (this.network.areChecksRunning && !this.isPaused && !this.isOffline) this.reconnect.schedule();
  }

  private async checkNetwork(): Promise<void> {
    if (this.isPaused || this.returnCheck) return;
    const { generation } = this;
    try {
      const kinds = await this.network.query();
      if (generation === this.generation && !this.isPaused) this.onNetworkChecked(kinds);
    } catch (error) {
      this.ports.log.debug(`Network check failed: ${errorType(error)}`);
    }
  }

  private onNetworkChecked(kinds: readonly NetworkKind[]): void {
    this.applyNetwork(kinds, 'regular');
    if (this.isOffline) {
      this.handleLoss(this.attempt, 'network_offline', 'wait for network');
      this.reconnect.cancel();
    } else if (this.network.hasSettled) {
      this.network.clearChange();
      const isConnecting = this.attempt && !this.attempt.isReady();
      if (!isConnecting) this.replaceConnection();
    } else if (!this.network.hasChanged && !this.attempt) {
      this.scheduleReconnect();
    }
  }

  private applyNetwork(kinds: readonly NetworkKind[], check: NetworkCheck): void {
    const wasOffline = this.isOffline;
    this.network.apply(kinds, check);
    if (this.network.hasChanged) this.reconnect.cancel();
    this.updateSendTimeouts();
    if (this.isOffline === wasOffline) return;
    if (wasOffline) {
      this.notifyStatus(this.isSessionReady() ? ConnectionStatus.connected : ConnectionStatus.connecting);
    } else if (!this.attempt) {
      this.notifyStatus(ConnectionStatus.offline);
    }
  }

  /**
   * When the app returns to the foreground, keeps the connection if the phone is still on the same network.
   * Otherwise, reconnects.
   */
  private async checkNetworkAfterReturn(): Promise<void> {
    const check = this.network.query();
    this.returnCheck = check;
    const kinds = await check.catch((error) => {
      this.ports.log.debug(`Foreground network check failed: ${errorType(error)}`);
    });
    const isOutdated = this.returnCheck !== check;
    if (isOutdated) return;
    this.returnCheck = undefined;
    if (kinds) this.resumeOnNetwork(kinds);
    else this.replaceConnection();
  }

  private resumeOnNetwork(kinds: readonly NetworkKind[]): void {
    const { kinds: kindsBefore, hasChanged: hadChanged } = this.network;
    const { generation } = this;
    this.applyNetwork(kinds, 'immediate');
    if (generation !== this.generation || this.appState !== 'foreground') return;
    if (this.isOffline) {
      if (this.attempt) this.handleLoss(this.attempt, 'foreground_offline', 'wait for network');
      else this.notifyStatus(ConnectionStatus.offline);
      return;
    }
    const isOnOldNetwork = hadChanged || this.network.kinds !== kindsBefore;
    if (this.attempt && isOnOldNetwork) this.tearDown();
    this.flushOrConnect();
  }
}
