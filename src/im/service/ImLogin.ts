import { makeObservable, observable, runInAction } from 'mobx';
import { ImUser } from '@/api/client/im';
import { Backoff } from '@/api/client/untilReachable';
import type { GetConnInfoReply } from '@/api/schema/gen/im/v1/im_pb';
import { SingleFlight } from '@/app/SingleFlight';
import type { Services } from '@/app/services';
import { validateImTcpAddress } from '@/im/client/connection/address';
import type { ImClient } from '@/im/client/ImClient';
import { ImOptions } from '@/im/client/ImOptions';

type LoginState =
  | 'idle'
  | 'starting'
  /**
   * Where to connect isn't known, or the messages don't open. Both are tried again once the gateway can be
   * reached.
   */
  | 'retrying'
  /** The server refused the token. If it refuses the next one too, only another start helps. */
  | 'renewing'
  | 'connected'
  /** Another phone uses the account. Nothing connects until the user takes it back. */
  | 'elsewhere';

interface LoginHooks {
  openStore(): Promise<boolean>;
  onFailed(): void;
}

/**
 * How the account gets to its IM server: with a token from the gateway, or the one that the phone remembers.
 */
export class ImLogin {
  state: LoginState = 'idle';
  private readonly starting = new SingleFlight(() => this.start());
  private readonly retrying = new SingleFlight(() => this.retry());
  private readonly backoff = new Backoff();
  /** The connection was lost and hasn't come about since. */
  private isLost = false;

  constructor(
    private readonly services: Services,
    private readonly client: ImClient,
    private readonly hooks: LoginHooks,
  ) {
    makeObservable(this, { state: observable });
  }

  get hasUser(): boolean {
    const { currentUser } = this.services;
    return currentUser.hasSession && !currentUser.loggingOut;
  }

  /** What the gateway said last of where to connect, now or in an earlier run. */
  get options(): ImOptions {
    const { store, currentUser } = this.services;
    const token = store.getString(currentUser.userKey('_im_token'));
    const address = store.getString(currentUser.userKey('_im_tcp_addr'));
    return new ImOptions(currentUser.profile.imUid, token, address);
  }

  run(): Promise<boolean> {
    return this.starting.run();
  }

  /** From the other phone, where its user may have become another one. Only he asks for it. */
  async reclaimSession(): Promise<boolean> {
    const { currentUser, device, reportError } = this.services;
    this.become('starting');
    if (!(await this.run())) {
      this.become('elsewhere');
      return false;
    }
    currentUser.refreshCurrentUserIfSet().catch(reportError);
    device.lifecycle.refreshAll();
    return true;
  }

  onConnected(): void {
    this.isLost = false;
    this.become('connected');
  }

  /**
   * A server that isn't found again may have moved: the gateway knows where it is. The token stays: with a
   * newer one, the phone would take the account from another on which its user is by now.
   */
  async onLost(): Promise<void> {
    const { options } = this.client;
    const isFirst = !this.isLost;
    this.isLost = true;
    if (isFirst || !this.hasUser || !options.address) return;
    const { signal } = this.services.currentUser.session;
    const info = await ImUser.getConnInfoNew().catch(this.services.reportError);
    if (!info || signal.aborted) return;
    this.remember({ ...info, token: '' });
    options.address = this.options.address;
  }

  onKicked(): void {
    this.become('elsewhere');
  }

  async onTokenRefused(): Promise<void> {
    const { store, currentUser } = this.services;
    await store.remove(currentUser.userKey('_im_token'));
    if (this.state === 'renewing') return;
    this.become('renewing');
    await this.run();
  }

  /** The account leaves. */
  async end(): Promise<void> {
    const { store, currentUser } = this.services;
    this.starting.forget();
    this.retrying.forget();
    this.become('idle');
    await store.remove(currentUser.userKey('_im_token'));
    await store.remove(currentUser.userKey('_im_tcp_addr'));
  }

  private async start(): Promise<boolean> {
    // Nothing that began for one user is left to the next.
    const { signal } = this.services.currentUser.session;
    const isStarted = await this.tryStart(signal);
    if (signal.aborted) return false;
    if (!isStarted) this.hooks.onFailed();
    const { uid, token, address } = this.options;
    if (isStarted && uid && token && address) this.backoff.reset();
    else void this.retrying.run();
    return isStarted;
  }

  private async tryStart(signal: AbortSignal): Promise<boolean> {
    if (!this.hasUser) return false;
    if (this.state === 'elsewhere') return this.hooks.openStore();
    if (this.state !== 'renewing' && this.state !== 'connected') this.become('starting');
    // What the phone remembers opens lists and chats before the server has answered.
    void this.hooks.openStore();
    const info = await ImUser.getConnInfoNew().catch(this.services.reportError);
    if (signal.aborted) return false;
    if (info) this.remember(info);
    if (!(await this.hooks.openStore()) || signal.aborted) return false;
    this.connect();
    return true;
  }

  /** Nobody may have said yet who the user is, either. */
  private async retry(): Promise<void> {
    const { currentUser, reportError } = this.services;
    if (!currentUser.token || this.state === 'elsewhere') return;
    this.become('retrying');
    await this.backoff.wait();
    if (!currentUser.token || currentUser.loggingOut) return;
    if (!currentUser.hasSession) await currentUser.refreshCurrentUserIfSet().catch(reportError);
    // If that fails at once, it is to wait for the next time.
    this.retrying.forget();
    void this.run();
  }

  private connect(): void {
    const { connection, options } = this.client;
    if (connection.isSessionReady()) return;
    const { token, address } = this.options;
    Object.assign(options, { token, address });
    void connection.connect();
  }

  private remember({ tcpAddr, token }: GetConnInfoReply): void {
    const { store, currentUser } = this.services;
    const address = validateImTcpAddress(tcpAddr);
    if (address) void store.setString(currentUser.userKey('_im_tcp_addr'), address);
    if (token) void store.setString(currentUser.userKey('_im_token'), token);
  }

  private become(state: LoginState): void {
    runInAction(() => {
      this.state = state;
    });
  }
}
