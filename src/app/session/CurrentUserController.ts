import { create } from '@bufbuild/protobuf';
import { makeAutoObservable, observable, runInAction } from 'mobx';
import { cachedReply } from '@/api/client/callApi';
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
import { deviceKeys, survivesAccountDeletion, survivesLogout } from './deviceKeys';
import { PendingLogouts } from './PendingLogouts';
import { SessionScope } from './SessionScope';

const accountParts = {
  profile: GetProfileReplySchema,
  membership: GetMemberInfoReplySchema,
};

type AccountPart = keyof typeof accountParts;

interface LogoutOptions {
  /** The server has ended the account itself. */
  skipServer?: boolean;
  /** Shown on the login page. */
  message?: string;
}

/** How long the user sees that the logout is under way. */
const LOGOUT_TIMEOUT = 2000;

/** The signed-in user: the session, and the account's own data that all screens read from here. */
export class CurrentUserController implements ApiSession {
  /** The session's bearer token, empty while nobody is logged in. It is never written to a log. */
  token: string;
  loggedIn = false;
  /** The screen waits while it is so. */
  loggingOut = false;
  firstRegister: boolean;
  /** Begins with a login. Pages that close during a logout still draw from the one that has ended. */
  session = new SessionScope();

  profile = create(GetProfileReplySchema);
  membership = create(GetMemberInfoReplySchema);

  private readonly logoutCallbacks: (() => unknown)[] = [];
  private readonly pendingLogouts: PendingLogouts;

  constructor(
    private readonly store: KeyValueStore,
    private readonly cache: LocalCacheService,
    private readonly reportError: (error: unknown) => void,
    /** Removes what else the phone keeps for the account: messages, notifications, pictures that no draft needs. */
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

  get hasSession(): boolean {
    return this.token !== '' && this.profile.imUid !== '';
  }

  /** A key that belongs to this account: its id, then the suffix. */
  userKey<Suffix extends `_${string}`>(suffix: Suffix): `${number}${Suffix}` {
    return `${this.userId}${suffix}`;
  }

  /** The key of what he has begun: it outlives the login. */
  unsentKey(kind: UnsentKind, ...which: (number | string)[]): UnsentKey {
    return [this.userId, kind, ...which].join('_') as UnsentKey;
  }

  /** Brings the account back as it was when the app was last open, unless that was closed during a logout. */
  async restore(): Promise<void> {
    if (this.store.has('leaving_user')) await this.clearPhone(this.store.getInt('leaving_user'));
    void this.pendingLogouts.flush();
    if (!this.token) return;
    await this.restorePart('profile', User.getProfile);
    runInAction(() => {
      this.loggedIn ||= this.hasSession;
    });
    await this.restoreMembership();
  }

  /** A login names its account: what the phone still knows of it serves until the server answers. */
  async setUserId(userId: number): Promise<void> {
    // Somebody may have left his first steps undone: nothing of him belongs to another account.
    if (userId !== this.userId) this.forgetParts();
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
    // Whose it is the next start knows, too, if the line never brings his profile: drafts are kept under his number.
    if (token && this.userId) await this.changeProfile({});
  }

  /** False when the server hasn't told. */
  async refreshCurrentUserIfSet(): Promise<boolean> {
    const fresh = await this.refreshPart('profile', User.getProfile);
    runInAction(() => {
      this.loggedIn ||= fresh;
    });
    return fresh;
  }

  /** False when the server hasn't told. */
  async refreshMemberInfo(): Promise<boolean> {
    if (!(await this.refreshPart('membership', Product.getMemberInfo))) return false;
    // Everything that depends on a membership goes by the profile, which was loaded before it was bought or ended.
    const { valid } = this.membership;
    const vipLevel = valid ? this.membership.vipLevel : 0;
    if (vipLevel !== this.profile.vipLevel) await this.changeProfile({ vipLevel });
    return true;
  }

  /** What the server has just taken or told holds at once, and at the next start, also without a network. */
  async changeProfile(changes: Partial<GetProfileReply>): Promise<void> {
    Object.assign(this.profile, changes);
    await this.cache.cacheReplyJson('profile', messageToJsonMap(GetProfileReplySchema, this.profile));
  }

  /**
   * For services that outlive a login: what they hold of the account goes here, in the order of these calls and
   * after everything that lives in the session. Calls to the back end still work.
   */
  onLogout(end: () => unknown): void {
    this.logoutCallbacks.push(end);
  }

  /** Ends the session on both sides and returns to the login page, whatever fails on the way. */
  async logout({ skipServer = false, message }: LogoutOptions = {}): Promise<void> {
    if (this.loggingOut || !this.token) return;
    this.loggingOut = true;
    const { token, userId } = this;
    const { avatar, nickname } = this.profile;
    await this.runAll([
      // Closing the app meanwhile takes back no logout. Whom the server has ended hears why at the next start.
      () => !message && this.store.setInt('leaving_user', userId),
      () => !skipServer && this.pendingLogouts.add(token),
      () => this.session.end(this.reportError),
      ...this.logoutCallbacks,
      // Nobody waits for a server that may not be there.
      () => void this.pendingLogouts.flush(),
      // Who has no account any more doesn't return.
      () => this.store.setString('user_avatar', skipServer ? '' : avatar),
      () => this.store.setString('user_nickname', skipServer ? '' : nickname),
    ]);
    const survives = skipServer
      ? survivesAccountDeletion(userId)
      : survivesLogout(userId, message !== undefined);
    await this.clearPhone(userId, survives);
    setTimeout(() => this.endLogout(message), LOGOUT_TIMEOUT);
  }

  /** Until here the pages of the account are still there, and their calls fail: nobody wants to hear of that. */
  private endLogout(message: string | undefined): Promise<void> {
    this.loggingOut = false;
    return showSessionExpiredLogin(message);
  }

  /** Nothing of the account stays readable but what waits for its user. */
  private async clearPhone(userId: number, survives = survivesLogout(userId)): Promise<void> {
    await this.runAll([
      // The next start goes on with it if this run ends before.
      () => this.store.setInt('leaving_user', userId),
      () => this.store.removeExcept((key) => deviceKeys.has(key) || survives(key)),
      () => this.cache.clearAccount(survives),
      this.removeFiles,
      () => this.store.remove('leaving_user'),
    ]);
    this.forget();
  }

  private forget(): void {
    this.forgetParts();
    this.token = '';
    this.firstRegister = false;
    this.loggedIn = false;
  }

  /** One step that fails leaves the others as they are. */
  private async runAll(steps: readonly (() => unknown)[]): Promise<void> {
    for (const step of steps) {
      try {
        await step();
      } catch (error) {
        this.reportError(error);
      }
    }
  }

  private forgetParts(): void {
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
    runInAction(() => cached && this[part] === before && Object.assign(this, { [part]: cached }));
  }

  /** False when there is no reply, or it outlived its session. */
  private async refreshPart(part: AccountPart, fetch: () => Promise<unknown>): Promise<boolean> {
    const { token } = this;
    const reply = token && (await fetch());
    if (!reply || this.token !== token) return false;
    runInAction(() => Object.assign(this, { [part]: reply }));
    return true;
  }
}

async function showSessionExpiredLogin(message: string | undefined): Promise<void> {
  await navigator.replaceAll('/login_login_main', { info: message });
}
