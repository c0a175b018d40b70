import { create } from '@bufbuild/protobuf';
import { makeAutoObservable, observable, runInAction } from 'mobx';
import { cachedReply } from '@/api/client/cachedReply';
import type { ApiSession } from '@/api/client/environment';
import { Product } from '@/api/client/product';
import { messageToJsonMap } from '@/api/client/protoJson';
import { User } from '@/api/client/user';
import { GetMemberInfoReplySchema } from '@/api/schema/gen/product/v1/product_pb';
import { type GetProfileReply, GetProfileReplySchema } from '@/api/schema/gen/user/v1/user_pb';
import { navigator } from '../navigation/Navigator';
import type { KeyValueStore } from '../stores/KeyValueStore';
import type { LocalCacheService } from '../stores/LocalCacheService';
import type { UnsentKey, UnsentKind } from '../stores/unsentKeys';
import { survivesAccountDeletion, survivesLogout } from './deviceKeys';
import { PendingLogouts } from './PendingLogouts';
import { SessionScope } from './SessionScope';

const accountParts = {
  profile: GetProfileReplySchema,
  membership: GetMemberInfoReplySchema,
};

type AccountPart = keyof typeof accountParts;

interface LogoutOptions {
  /** The account was deleted on the server, so there is no session left to end there. */
  isAccountDeleted?: boolean;
  /** Shown on the login page. Undefined if the user has simply logged out. */
  message?: string;
}

type LogoutReason = 'requested' | 'sessionEnded' | 'accountDeleted';

function logoutReason({ isAccountDeleted, message }: LogoutOptions): LogoutReason {
  if (isAccountDeleted) return 'accountDeleted';
  return message ? 'sessionEnded' : 'requested';
}

/** The loading indicator stays this long after a logout. */
const LOGOUT_INDICATOR_MS = 2000;

/** The signed-in user: the session, the profile and the membership. */
export class CurrentUserController implements ApiSession {
  /** The session's bearer token, empty while nobody is logged in. Never log it. */
  token: string;
  loggedIn = false;
  /** The screen shows a loading indicator while this is true. */
  loggingOut = false;
  firstRegister: boolean;
  /**
   * Set while the app waits for the server to delete the account. If the server ends the session first, the
   * deletion has succeeded, and the user is logged out with these options.
   */
  pendingDeletion?: LogoutOptions = undefined;
  /**
   * Stays the same after a logout until the next login, because pages that are still closing render data of
   * the old session.
   */
  session = new SessionScope();

  profile = create(GetProfileReplySchema);
  membership = create(GetMemberInfoReplySchema);

  private readonly logoutCallbacks: (() => unknown)[] = [];
  private readonly pendingLogouts: PendingLogouts;

  constructor(
    private readonly store: KeyValueStore,
    private readonly cache: LocalCacheService,
    private readonly reportError: (error: unknown) => void,
    /** Removes the account's messages, notifications and files, except files that a draft needs. */
    private readonly removeFiles: () => Promise<unknown>,
  ) {
    this.pendingLogouts = new PendingLogouts(store);
    this.token = store.getString('token');
    this.firstRegister = store.getBool('first_register');
    makeAutoObservable(this, { profile: observable, membership: observable }, { deep: false });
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

  get hasSession(): boolean {
    return this.token !== '' && this.profile.imUid !== '';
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
    if (this.store.has('leaving_user')) await this.removeAccountData(this.store.getInt('leaving_user'));
    void this.pendingLogouts.flush();
    if (!this.token) return;
    await this.restorePart('profile', User.getProfile);
    runInAction(() => {
      this.loggedIn ||= this.hasSession;
    });
    await this.restoreMembership();
  }

  /** Called during a login. Restores cached data of the account, which is shown until the server answers. */
  async setUserId(userId: number): Promise<void> {
    // If the app was closed during a registration, the data of the previous user is still loaded.
    if (userId !== this.userId) this.resetParts();
    this.profile.userId = userId;
    await this.restoreMembership();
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
  async refreshCurrentUserIfSet(): Promise<boolean> {
    const fresh = await this.refreshPart('profile', User.getProfile);
    runInAction(() => {
      this.loggedIn ||= fresh;
    });
    return fresh;
  }

  /** Resolves with false if the server didn't answer. */
  async refreshMemberInfo(): Promise<boolean> {
    if (!(await this.refreshPart('membership', Product.getMemberInfo))) return false;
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
  onLogout(end: () => unknown): void {
    this.logoutCallbacks.push(end);
  }

  /**
   * Ends the session on the phone and on the server and opens the
   * login page. Continues if one of the steps fails.
   */
  async logout(options: LogoutOptions = {}): Promise<void> {
    if (this.loggingOut || !this.token) return;
    const { userId } = this;
    const { avatar, nickname, imUid } = this.profile;
    const finalOptions = this.withPendingDeletion(options);
    const reason = logoutReason(finalOptions);
    this.loggingOut = true;
    await this.recordLogout(reason);
    await this.attempt(() => this.session.end(this.reportError));
    for (const callback of this.logoutCallbacks) await this.attempt(callback);
    // Don't wait for the server, because it may be unreachable.
    void this.pendingLogouts.flush();
    // The login page doesn't show the avatar and the name of a deleted account.
    await this.storeLastUser(
      reason === 'accountDeleted' ? { avatar: '', nickname: '' } : { avatar, nickname },
    );
    const survives =
      reason === 'accountDeleted'
        ? survivesAccountDeletion({ userId, imUid })
        : survivesLogout(userId, reason === 'sessionEnded');
    await this.removeAccountData(userId, survives);
    setTimeout(() => this.finishLogout(finalOptions.message), LOGOUT_INDICATOR_MS);
  }

  /** Stores what the next start of the app needs to complete the logout if the app is closed now. */
  private async recordLogout(reason: LogoutReason): Promise<void> {
    const { token, userId } = this;
    // If the server has ended the session, the next start uses the old token once more instead. The server
    // refuses it again, and the user still sees why they were logged out.
    if (reason === 'requested') await this.attempt(() => this.store.setInt('leaving_user', userId));
    if (reason !== 'accountDeleted') await this.attempt(() => this.pendingLogouts.add(token));
  }

  /** Returns the options of the pending account deletion if the session has ended because of it. */
  private withPendingDeletion(options: LogoutOptions): LogoutOptions {
    return logoutReason(options) === 'sessionEnded' ? (this.pendingDeletion ?? options) : options;
  }

  /** Stores the avatar and the name of the user who is logging out. The login page shows them. */
  private async storeLastUser({ avatar, nickname }: { avatar: string; nickname: string }): Promise<void> {
    await this.attempt(() => this.store.setString('user_avatar', avatar));
    await this.attempt(() => this.store.setString('user_nickname', nickname));
  }

  private finishLogout(message: string | undefined): Promise<void> {
    // Reset `loggingOut` last. While it is true, errors of API calls aren't shown, and the account's pages
    // are still open.
    this.loggingOut = false;
    return showSessionExpiredLogin(message);
  }

  /** Removes the account's data from the phone, except unsent data. */
  private async removeAccountData(userId: number, survives = survivesLogout(userId)): Promise<void> {
    // If the app is closed before everything is removed, it removes the rest at its next start.
    await this.attempt(() => this.store.setInt('leaving_user', userId));
    await this.attempt(() => this.store.removeExcept(survives));
    await this.attempt(() => this.cache.clearAccount(survives));
    await this.attempt(this.removeFiles);
    await this.attempt(() => this.store.remove('leaving_user'));
    this.reset();
  }

  private reset(): void {
    this.resetParts();
    this.token = '';
    this.firstRegister = false;
    this.loggedIn = false;
    this.pendingDeletion = undefined;
  }

  /** Runs a step of the logout. If it fails, the error is reported, and the logout continues. */
  private async attempt(step: () => unknown): Promise<void> {
    try {
      await step();
    } catch (error) {
      this.reportError(error);
    }
  }

  private resetParts(): void {
    for (const part of Object.keys(accountParts) as AccountPart[]) {
      Object.assign(this, { [part]: create(accountParts[part]) });
    }
  }

  private restoreMembership(): Promise<void> {
    return this.restorePart('membership', Product.getMemberInfo);
  }

  private async restorePart(part: AccountPart, fetch: () => Promise<unknown>): Promise<void> {
    const before = this[part];
    const cached = await cachedReply(fetch);
    const isReplaced = this[part] !== before;
    if (!cached || isReplaced) return;
    runInAction(() => Object.assign(this, { [part]: cached }));
  }

  /** Resolves with false if the server didn't answer, or if the session has ended in the meantime. */
  private async refreshPart(part: AccountPart, fetch: () => Promise<unknown>): Promise<boolean> {
    const { token } = this;
    if (!token) return false;
    const reply = await fetch();
    if (!reply || this.token !== token) return false;
    runInAction(() => Object.assign(this, { [part]: reply, pendingDeletion: undefined }));
    return true;
  }
}

async function showSessionExpiredLogin(message: string | undefined): Promise<void> {
  await navigator.replaceAll('/login_login_main', { info: message });
}
