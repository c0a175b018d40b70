import type { KeyValueStore } from '../stores/KeyValueStore';
import type { LocalCacheService } from '../stores/LocalCacheService';
import type { CurrentUserController } from './CurrentUserController';
import { survivesLogout } from './deviceKeys';
import { PendingLogouts } from './PendingLogouts';

export type LogoutReason =
  | 'requested'
  /** The server has ended the session, for example because it has expired. */
  | 'sessionEnded'
  /** The account was deleted on the server, so there is no session left to end there. */
  | 'accountDeleted';

export interface EndedSession {
  userId: number;
  imUid: string;
  reason: LogoutReason;
}

/**
 * Ends a session on the server and removes the account's data from the phone. If a step fails, the error is
 * reported, and the next step runs. If the app is closed in the meantime, it continues at its next start.
 */
export class LogoutSteps {
  private readonly callbacks: (() => unknown)[] = [];
  private readonly pendingLogouts: PendingLogouts;

  constructor(
    private readonly store: KeyValueStore,
    private readonly cache: LocalCacheService,
    private readonly reportError: (error: unknown) => void,
    /** Removes the account's messages, notifications and files, except files that a draft needs. */
    private readonly removeFiles: () => Promise<unknown>,
  ) {
    this.pendingLogouts = new PendingLogouts(store);
  }

  /** Runs the callback on each logout, after the `end` methods of the session-scoped objects. */
  addCallback(callback: () => unknown): void {
    this.callbacks.push(callback);
  }

  async run(
    reason: LogoutReason,
    { token, session, profile }: Pick<CurrentUserController, 'token' | 'session' | 'profile'>,
  ): Promise<void> {
    const isAccountDeleted = reason === 'accountDeleted';
    const ended = { userId: profile.userId, imUid: profile.imUid, reason };
    await this.storeLastUser(isAccountDeleted ? { avatar: '', nickname: '' } : profile);
    // Don't store an unfinished logout if the server has ended the session. If the app is closed now, its
    // next start sends the old token again. The server refuses the token, and the user still sees why they
    // were logged out.
    if (reason !== 'sessionEnded') await this.storeUnfinished(ended);
    if (!isAccountDeleted) await this.attempt(() => this.pendingLogouts.add(token));
    await this.attempt(() => session.end(this.reportError));
    for (const callback of this.callbacks) await this.attempt(callback);
    session.cancelRequests();
    // Don't wait for the server, because it may be unreachable.
    void this.pendingLogouts.flush();
    // Now store the unfinished logout in any case. If the app is closed before all data is removed, its next
    // start removes the rest.
    await this.storeUnfinished(ended);
    await this.removeData(ended);
  }

  /**
   * Call this when the app starts. If it was closed during a logout, completes the logout and returns true.
   */
  async resume(): Promise<boolean> {
    const unfinished = this.store.readJson<EndedSession | undefined>('unfinished_logout', undefined);
    if (unfinished) await this.removeData(unfinished);
    void this.pendingLogouts.flush();
    return unfinished !== undefined;
  }

  /** Stores the avatar and the name that the login page shows. */
  private async storeLastUser({ avatar, nickname }: { avatar: string; nickname: string }): Promise<void> {
    await this.attempt(() => this.store.setString('user_avatar', avatar));
    await this.attempt(() => this.store.setString('user_nickname', nickname));
  }

  private storeUnfinished(ended: EndedSession): Promise<void> {
    return this.attempt(() => this.store.setString('unfinished_logout', JSON.stringify(ended)));
  }

  private async removeData(ended: EndedSession): Promise<void> {
    const survives = survivesLogout(ended);
    await this.attempt(() => this.store.removeExcept(survives));
    await this.attempt(() => this.cache.clearAccount(survives));
    await this.attempt(this.removeFiles);
    await this.attempt(() => this.store.remove('unfinished_logout'));
  }

  private async attempt(step: () => unknown): Promise<void> {
    try {
      await step();
    } catch (error) {
      this.reportError(error);
    }
  }
}
