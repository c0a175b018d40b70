import { makeObservable, observable, runInAction } from 'mobx';
import { Backoff } from '@/api/client/Backoff';
import { ImUser } from '@/api/client/im';
import { SingleFlight } from '@/app/SingleFlight';
import type { Services } from '@/app/services';
import { validateImTcpAddress } from '@/im/client/connection/address';
import type { ImClient } from '@/im/client/ImClient';
import { ImOptions } from '@/im/client/ImOptions';

type LoginState =
  | 'normal'
  /**
   * The server has refused the token, so the login fetches a new one. If the server also refuses the new
   * token, the login stops until `run` is called again.
   */
  | 'renewingToken'
  /** Another device uses the account. The app doesn't connect until the user takes the account back. */
  | 'otherDevice';

/** The part of `ImClient` that a login needs. */
interface LoginClient {
  readonly options: ImOptions;
  readonly connection: Pick<ImClient['connection'], 'isSessionReady' | 'connect'>;
}

interface LoginHooks {
  /** Opens the account's message database. Resolves with false if that isn't possible yet. */
  openStore(): Promise<boolean>;
  /** The login has failed, and is retried later. */
  onFailed(): void;
}

/**
 * Connects the account to its IM server. Uses a new token from the gateway or, if that request fails, the
 * last known token.
 */
export class ImLogin {
  state: LoginState = 'normal';
  private readonly starting = new SingleFlight(() => this.start());
  private readonly backoff = new Backoff();
  /** Whether the client has lost its connection and is trying to restore it. */
  private isReconnecting = false;

  constructor(
    private readonly services: Services,
    private readonly client: LoginClient,
    private readonly hooks: LoginHooks,
  ) {
    makeObservable(this, { state: observable });
  }

  get hasUser(): boolean {
    const { currentUser } = this.services;
    return currentUser.loggedIn && !currentUser.loggingOut;
  }

  /** The last known token and address of the IM server, possibly from an earlier run of the app. */
  get options(): ImOptions {
    const { store, currentUser } = this.services;
    const token = store.getString(currentUser.userKey('_im_token'));
    const address = store.getString(currentUser.userKey('_im_tcp_addr'));
    return new ImOptions(currentUser.profile.imUid, token, address);
  }

  /** Logs in, unless a login is already running. Resolves with false if the message database isn't open. */
  run(): Promise<boolean> {
    return this.starting.run();
  }

  /**
   * Takes the account back from another device. Call this only after the user has agreed. Also reloads the
   * profile, because it may have changed on the other device.
   */
  async reclaimSession(): Promise<boolean> {
    const { currentUser, device, reportError } = this.services;
    const { signal } = currentUser.session;
    this.setState('normal');
    const isReclaimed = await this.run();
    if (signal.aborted) return false;
    if (!isReclaimed) {
      this.setState('otherDevice');
      return false;
    }
    currentUser.refreshCurrentUserIfSet().catch(reportError);
    device.lifecycle.refreshAll();
    return true;
  }

  onConnected(): void {
    this.isReconnecting = false;
    this.setState('normal');
  }

  /**
   * Fetches the server's address again if a reconnect has failed, because the address may have changed. Keeps
   * the old token: a new token would log out another device on which the user has logged in since.
   */
  async onLost(): Promise<void> {
    const { options } = this.client;
    const hasReconnectFailed = this.isReconnecting;
    this.isReconnecting = true;
    if (!hasReconnectFailed || !this.hasUser || !options.address) return;
    const { signal } = this.services.currentUser.session;
    const info = await ImUser.getConnInfoNew().catch(this.services.reportError);
    if (!info || signal.aborted) return;
    this.saveAddress(info.tcpAddr);
    options.address = this.options.address;
  }

  onKicked(): void {
    this.setState('otherDevice');
  }

  async onTokenRefused(): Promise<void> {
    const { store, currentUser } = this.services;
    await store.remove(currentUser.userKey('_im_token'));
    if (this.state === 'renewingToken') return;
    this.setState('renewingToken');
    await this.run();
  }

  /** Called when the user logs out. Removes the token and the address of the IM server from the phone. */
  async end(): Promise<void> {
    const { store, currentUser } = this.services;
    this.starting.forget();
    this.setState('normal');
    await store.remove(currentUser.userKey('_im_token'));
    await store.remove(currentUser.userKey('_im_tcp_addr'));
  }

  private async start(): Promise<boolean> {
    const { currentUser } = this.services;
    const { signal } = currentUser.session;
    const isStoreOpen = await this.openAndConnect(signal);
    if (signal.aborted) return false;
    if (!isStoreOpen) this.hooks.onFailed();
    const { uid, token, address } = this.options;
    const canConnect = uid !== '' && token !== '' && address !== '';
    if (isStoreOpen && canConnect) {
      this.backoff.reset();
    } else if (currentUser.token && this.state !== 'otherDevice') {
      this.setState('normal');
      void this.backoff.retry(() => this.startAgain());
    }
    return isStoreOpen;
  }

  /**
   * Opens the database, and connects if the server's address and a token are known. Returns whether the database
   * is open.
   */
  private async openAndConnect(signal: AbortSignal): Promise<boolean> {
    if (!this.hasUser) return false;
    if (this.state === 'otherDevice') {
      // Only show the stored chats, because connecting would log out the other device.
      const isOpen = await this.hooks.openStore();
      // Continue if the user has taken the account back in the meantime.
      if (this.state === 'otherDevice' || signal.aborted) return isOpen;
    }
    // If the phone still has a token, open the database now, so that the user sees the stored chats before
    // the gateway answers.
    void this.hooks.openStore();
    const info = await ImUser.getConnInfoNew().catch(this.services.reportError);
    if (signal.aborted) return false;
    if (info) {
      this.saveAddress(info.tcpAddr);
      this.saveToken(info.token);
    }
    if (!(await this.hooks.openStore()) || signal.aborted) return false;
    this.connect();
    return true;
  }

  /** Repeats a failed start. Also loads the profile if the app doesn't know the user yet. */
  private async startAgain(): Promise<void> {
    const { currentUser, reportError } = this.services;
    if (!currentUser.token || currentUser.loggingOut) return;
    if (!currentUser.loggedIn) await currentUser.refreshCurrentUserIfSet().catch(reportError);
    await this.run();
  }

  private connect(): void {
    const { connection, options } = this.client;
    // Another device may have taken over the account while the gateway was answering.
    if (connection.isSessionReady() || this.state === 'otherDevice') return;
    const { token, address } = this.options;
    options.token = token;
    options.address = address;
    void connection.connect();
  }

  private saveAddress(tcpAddr: string): void {
    const { store, currentUser } = this.services;
    const address = validateImTcpAddress(tcpAddr);
    if (address) void store.setString(currentUser.userKey('_im_tcp_addr'), address);
  }

  private saveToken(token: string): void {
    const { store, currentUser } = this.services;
    if (token) void store.setString(currentUser.userKey('_im_token'), token);
  }

  private setState(state: LoginState): void {
    runInAction(() => {
      this.state = state;
    });
  }
}
