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
import { Network, type NetworkCheck, type NetworkState } from './Network';
import { ReceiveQueue } from './ReceiveQueue';
import { Reconnect } from './Reconnect';
import { SendQueue } from './SendQueue';
import { syncWithRetries } from './syncWithRetries';

/**
 * If the app was in the background for longer than this, the server may have silently closed the connection.
 */
const MAX_BACKGROUND_MS = 30_000;

type AppState =
  | 'foreground'
  /**
   * The app has just returned to the foreground. The client neither connects nor sends until it knows whether
   * the phone is still on the same network.
   */
  | 'returning'
  | 'background'
  /** The app is in the background, and the client doesn't reconnect if the connection is lost. */
  | 'paused';

/**
 * Maintains the IM connection of the signed-in account, and reconnects after a loss or a change of network.
 */
export class ConnectionManager implements AttemptListener {
  readonly statusChanged: Listeners<[status: ConnectionStatus, reasonCode?: number, info?: ConnectionInfo]>;
  /**
   * Increases whenever a connection is closed, so that asynchronous work can tell if its connection is gone.
   */
  generation = 0;
  /** The current connection, which may still be opening. */
  private attempt?: ConnectionAttempt;
  private appState: AppState = 'foreground';
  private backgroundSince = 0;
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
    this.sendQueue = new SendQueue(ports, hooks, () => this.onLost(this.attempt, 'sendack_timeout'));
    this.receiveQueue = new ReceiveQueue(hooks, ports.log);
    this.reconnect = new Reconnect(ports, () => void this.connect());
    this.statusChanged = new Listeners(ports.log, 'Connection status listener');
  }

  get isOffline(): boolean {
    return this.network.isOffline;
  }

  isSessionReady(): boolean {
    return this.attempt?.isReady() === true && !this.isReturning;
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
    if (this.attempt || this.isReturning) return;

    this.reconnect.cancel();
    const attempt = new ConnectionAttempt(this.generation, this.options, this.ports, this);
    this.attempt = attempt;
    this.sendQueue.removeOtherAccounts(uid);
    this.notifyStatus(ConnectionStatus.connecting);
    try {
      await this.open(attempt);
    } catch (error) {
      this.onLost(attempt, `connect_error:${errorType(error)}`);
    }
  }

  /** Reconnects, because each new connection starts with a sync. */
  syncAgain(): void {
    if (this.isSessionReady()) this.replaceConnection();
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
    if (background === this.isInBackground) return;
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

  // Events of the current connection

  onAccepted(attempt: ConnectionAttempt): void {
    this.reconnect.onSuccess();
    this.notifyStatus(ConnectionStatus.connected, ACCEPTED);
    if (!attempt.isCurrent()) return;
    void this.sendQueue.flush(attempt);
    void logFailure(this.ports.log, 'Send result persistence retry failed: ', () => this.hooks.onConnected());
    void syncWithRetries(attempt, () => this.syncConversations(attempt), this.ports);
  }

  /** Doesn't reconnect, because the server would reject the same token again. */
  onRejected(attempt: ConnectionAttempt, reasonCode: number): void {
    if (!attempt.isCurrent()) return;
    this.ports.log.debug(`IM login rejected: ${reasonCode}`);
    this.stop();
    this.notifyStatus(ConnectionStatus.lost, reasonCode);
    this.sendQueue.failExhausted();
  }

  onLost(attempt: ConnectionAttempt | undefined, reason: string): void {
    if (!attempt?.isCurrent()) return;
    this.ports.log.debug(`IM transport lost: ${reason}, generation=${attempt.generation}`);
    this.tearDown();
    this.scheduleReconnect();
    this.notifyStatus(this.isOffline ? ConnectionStatus.offline : ConnectionStatus.lost);
    this.sendQueue.failExhausted();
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

  /** Logs out because the server has ended the session. */
  private async onKicked(reasonCode: number): Promise<void> {
    await logFailure(this.ports.log, 'IM logout failed: ', () => this.disconnect({ isLogout: true }));
    this.notifyStatus(ConnectionStatus.kicked, reasonCode);
  }

  // Opening and closing connections

  private async open(attempt: ConnectionAttempt): Promise<void> {
    this.updateNetwork(await attempt.whileCurrent(this.network.query()), 'immediate');
    if (this.isOffline) return;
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

  /** Sends the pending messages now if the client is connected, and otherwise as soon as it is. */
  private flushOrConnect(): void {
    if (this.isSessionReady()) void this.sendQueue.flush(this.attempt!);
    else void this.connect();
  }

  private scheduleReconnect(): void {
    if (!this.isPaused && !this.isOffline) this.reconnect.schedule();
  }

  private replaceConnection(): void {
    this.tearDown();
    void this.connect();
  }

  private tearDown(): void {
    this.generation++;
    this.attempt?.close();
    this.attempt = undefined;
    this.sendQueue.onDisconnected();
    // The next connection checks the network itself.
    if (this.isReturning) this.appState = 'foreground';
  }

  /** Disconnects until `connect` is called again. */
  private stop(): void {
    this.network.stopChecks();
    this.reconnect.cancel();
    this.tearDown();
  }

  // The app's state

  private get isPaused(): boolean {
    return this.appState === 'paused';
  }

  private get isReturning(): boolean {
    return this.appState === 'returning';
  }

  private get isInBackground(): boolean {
    return this.appState === 'background' || this.appState === 'paused';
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
    void this.resume();
  }

  /** Keeps the connection if the phone is still on the same network. Otherwise, reconnects. */
  private async resume(): Promise<void> {
    this.appState = 'returning';
    const kinds = await this.queryNetwork();
    // The user may have left the app again.
    if (!this.isReturning) return;
    this.appState = 'foreground';
    const state = kinds ? this.updateNetwork(kinds, 'immediate') : 'switched';
    if (state === 'switched') this.replaceConnection();
    else if (state === 'unchanged') this.flushOrConnect();
  }

  /** Messages time out only while the user waits for them and the phone can send them. */
  private updateSendTimeouts(): void {
    this.sendQueue.setActive(!this.isInBackground && !this.isOffline);
  }

  // The phone's network

  /** Runs every second while the client should be connected. */
  private async checkNetwork(): Promise<void> {
    if (this.isPaused || this.isReturning) return;
    const { generation } = this;
    const kinds = await this.queryNetwork();
    if (kinds && generation === this.generation && !this.isPaused) this.onNetworkChecked(kinds);
  }

  private onNetworkChecked(kinds: readonly NetworkKind[]): void {
    const state = this.updateNetwork(kinds, 'regular');
    const isConnecting = this.attempt && !this.attempt.isReady();
    if (state === 'switching') this.reconnect.cancel();
    else if (state === 'switched' && !isConnecting) this.replaceConnection();
    else if (state === 'unchanged' && !this.attempt) this.scheduleReconnect();
  }

  /** Returns undefined if the phone doesn't tell which networks it uses. */
  private async queryNetwork(): Promise<readonly NetworkKind[] | undefined> {
    try {
      return await this.network.query();
    } catch (error) {
      this.ports.log.debug(`Network check failed: ${errorType(error)}`);
      return undefined;
    }
  }

  /** Closes the connection if the phone is offline. The caller reacts to all other changes. */
  private updateNetwork(kinds: readonly NetworkKind[], check: NetworkCheck): NetworkState {
    const wasOffline = this.isOffline;
    const state = this.network.update(kinds, check);
    this.updateSendTimeouts();
    if (state === 'offline') {
      this.reconnect.cancel();
      if (this.attempt) this.onLost(this.attempt, 'no_network');
      else if (!wasOffline) this.notifyStatus(ConnectionStatus.offline);
    } else if (wasOffline) {
      this.notifyStatus(ConnectionStatus.connecting);
    }
    return state;
  }
}
