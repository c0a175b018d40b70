import { makeAutoObservable, runInAction } from 'mobx';
import type { ApiSession } from '@/api/client/environment';
import { Product } from '@/api/client/product';
import { messageToJsonMap } from '@/api/client/protoJson';
import { User } from '@/api/client/user';
import { type GetMemberInfoReply, GetMemberInfoReplySchema } from '@/api/schema/gen/product/v1/product_pb';
import { type GetProfileReply, GetProfileReplySchema } from '@/api/schema/gen/user/v1/user_pb';
import { navigator } from '../navigation/Navigator';
import type { KeyValueStore } from '../stores/KeyValueStore';
import type { LocalCacheService } from '../stores/LocalCacheService';
import type { UnsentKey, UnsentKind } from '../stores/unsentKeys';
import { t } from '../texts/texts';
import { AccountReply } from './AccountReply';
import type { LogoutReason, LogoutSteps } from './LogoutSteps';
import { SessionScope } from './SessionScope';

interface LogoutOptions {
  isAccountDeleted?: boolean;
  /** Why the server has ended the session. The login page shows this message. */
  message?: string;
}

/** The loading indicator stays this long after a logout. */
const LOGOUT_INDICATOR_MS = 2000;

/** The signed-in user: the session, the profile and the membership. */
export class CurrentUserController implements ApiSession {
  /** The session's bearer token, empty while nobody is logged in. Never log it. */
  token: string;
  /**
   * True from the start of a logout until the login page opens. Meanwhile, the screen shows a loading
   * indicator, and errors of API calls aren't shown.
   */
  loggingOut = false;
  firstRegister: boolean;
  /**
   * True while the app waits for the server to delete the account. If the server ends the session first, the
   * deletion has succeeded.
   */
  private isDeletionPending = false;
  /**
   * Stays the same after a logout until the next login, because pages that are still closing render data of
   * the old session.
   */
  session = new SessionScope();
  private readonly profileReply = new AccountReply(GetProfileReplySchema, this, User.getProfile);
  private readonly membershipReply = new AccountReply(GetMemberInfoReplySchema, this, Product.getMemberInfo);

  constructor(
    private readonly store: KeyValueStore,
    private readonly cache: LocalCacheService,
    private readonly logoutSteps: LogoutSteps,
  ) {
    this.token = store.getString('token');
    this.firstRegister = store.getBool('first_register');
    makeAutoObservable(this, {}, { deep: false });
  }

  get profile(): GetProfileReply {
    return this.profileReply.value;
  }

  get membership(): GetMemberInfoReply {
    return this.membershipReply.value;
  }

  get userId(): number {
    return this.profile.userId;
  }

  get isVip(): boolean {
    return this.profile.vipLevel > 0;
  }

  get pinCount(): number {
    return this.profile.shadowCount;
  }

  /** After a login, this is false until the profile has loaded. */
  get loggedIn(): boolean {
    return this.token !== '' && this.profile.imUid !== '';
  }

  get requestSignal(): AbortSignal {
    return this.session.requestSignal;
  }

  get expiryMessage(): string {
    return t(this.isDeletionPending ? 'accountDeleted' : 'loginExpired');
  }

  userKey<Suffix extends `_${string}`>(suffix: Suffix): `${number}${Suffix}` {
    return `${this.userId}${suffix}`;
  }

  /** The storage key of unsent data of this account. Unsent data survives a logout. */
  unsentKey(kind: UnsentKind, ...which: (number | string)[]): UnsentKey {
    return [this.userId, kind, ...which].join('_') as UnsentKey;
  }

  /**
   * Restores the account from the last run of the app. If the app
   * was closed during a logout, finishes the logout instead.
   */
  async restore(): Promise<void> {
    if (await this.logoutSteps.resume()) this.reset();
    if (!this.token) return;
    await this.profileReply.restore();
    // The profile must come first, because the key of the cached membership contains the user id.
    await this.membershipReply.restore();
  }

  /** Called during a login. Restores cached data of the account, which is shown until the server answers. */
  async setUserId(userId: number): Promise<void> {
    // If the app was closed during a registration, the data of the previous user is still loaded.
    if (userId !== this.userId) this.clearReplies();
    this.profile.userId = userId;
    await this.membershipReply.restore();
  }

  async setToken(token: string): Promise<void> {
    await this.store.setString('token', token);
    if (token) this.cache.open();
    runInAction(() => {
      if (token && token !== this.token) {
        this.session.abort();
        this.session = new SessionScope();
      }
      this.token = token;
      if (token) this.loggingOut = false;
    });
    // Cache the profile now, because the app may be closed before the server has sent it. After a restart,
    // the app needs the cached user id to find the user's drafts.
    if (token && this.userId) await this.changeProfile({});
  }

  /** Resolves with false if the server didn't answer. */
  refreshCurrentUserIfSet(): Promise<boolean> {
    return this.refresh(this.profileReply);
  }

  /** Resolves with false if the server didn't answer. */
  async refreshMemberInfo(): Promise<boolean> {
    if (!(await this.refresh(this.membershipReply))) return false;
    // Updates the profile as well, because the rest of the app reads `vipLevel` there.
    const { valid } = this.membership;
    const vipLevel = valid ? this.membership.vipLevel : 0;
    if (vipLevel !== this.profile.vipLevel) await this.changeProfile({ vipLevel });
    return true;
  }

  /**
   * Updates the profile after the server has confirmed a change. Also caches the profile, so that it is
   * available after a restart, even offline.
   */
  async changeProfile(changes: Partial<GetProfileReply>): Promise<void> {
    Object.assign(this.profile, changes);
    await this.cache.cacheReplyJson('profile', messageToJsonMap(GetProfileReplySchema, this.profile));
  }

  /**
   * Registers a callback that removes the account's data from a service that isn't session-scoped. Callbacks
   * run in the order of registration, after the session's own objects have ended. API calls still work.
   */
  onLogout(callback: () => unknown): void {
    this.logoutSteps.addCallback(callback);
  }

  /** Asks the server to delete the account, and logs out when it is deleted. */
  async deleteAccount(reason: string, personalReason: string): Promise<void> {
    this.isDeletionPending = true;
    const onRefused = () => {
      this.isDeletionPending = false;
    };
    if (await User.deregister(reason, personalReason, onRefused))
      await this.logout({ isAccountDeleted: true });
  }

  /** Ends the session on the phone and on the server and opens the login page. */
  async logout(options: LogoutOptions = {}): Promise<void> {
    if (this.loggingOut || !this.token) return;
    this.loggingOut = true;
    const reason = this.logoutReason(options);
    await this.logoutSteps.run(reason, this);
    this.reset();
    const message = reason === 'accountDeleted' ? t('accountDeleted') : options.message;
    setTimeout(() => this.openLoginPage(message), LOGOUT_INDICATOR_MS);
  }

  private logoutReason({ isAccountDeleted, message }: LogoutOptions): LogoutReason {
    if (isAccountDeleted || (message && this.isDeletionPending)) return 'accountDeleted';
    return message ? 'sessionEnded' : 'requested';
  }

  private async openLoginPage(message: string | undefined): Promise<void> {
    this.loggingOut = false;
    await navigator.replaceAll('/login_login_main', { info: message });
  }

  private reset(): void {
    this.clearReplies();
    this.token = '';
    this.firstRegister = false;
    this.isDeletionPending = false;
  }

  private clearReplies(): void {
    this.profileReply.clear();
    this.membershipReply.clear();
  }

  private async refresh(reply: { refresh(): Promise<boolean> }): Promise<boolean> {
    const isFresh = await reply.refresh();
    // The account still exists, so the server hasn't received the request to delete it.
    if (isFresh) this.isDeletionPending = false;
    return isFresh;
  }
}
