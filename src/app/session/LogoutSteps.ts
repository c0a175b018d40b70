import type { KeyValueStore } from '../stores/KeyValueStore';
import type { LocalCacheService } from '../stores/LocalCacheService';
import type { CurrentUserController } from './CurrentUserController';
import { survivesAccountDeletion, survivesLogout } from './deviceKeys';
import { PendingLogouts } from './PendingLogouts';

export type LogoutReason =
  | 'requested'
  /** The server has ended the session, for example because it has expired. */
  | 'sessionEnded'
  /** The account was deleted on the server, so there is no session left to end there. */
  | 'accountDeleted';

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

  /** Runs the callback in each logout, after the session-scoped objects have ended. */
  addCallback(callback: () => unknown): void {
    this.callbacks.push(callback);
  }

  async run(
    reason: LogoutReason,
    { token, session, profile }: Pick<CurrentUserController, 'token' | 'session' | 'profile'>,
  ): Promise<void> {
    const { userId, imUid, avatar, nickname } = profile;
    // If the server has ended the session, the next start uses the old token once more instead. The server
    // refuses it again, and the user still sees why they were logged out.
    if (reason === 'requested') await this.attempt(() => this.store.setInt('leaving_user', userId));
    if (reason !== 'accountDeleted') await this.attempt(() => this.pendingLogouts.add(token));
    await this.attempt(() => session.end(this.reportError));
    for (const callback of this.callbacks) await this.attempt(callback);
    // Don't wait for the server, because it may be unreachable.
    void this.pendingLogouts.flush();
    if (reason === 'accountDeleted') {
      await this.storeLastUser('', '');
      await this.removeData(userId, survivesAccountDeletion({ userId, imUid }));
    } else {
      await this.storeLastUser(avatar, nickname);
      await this.removeData(userId, survivesLogout(userId, reason === 'sessionEnded'));
    }
  }

  /**
   * Call this when the app starts. If it was closed during a logout, completes the logout and returns true.
   */
  async resume(): Promise<boolean> {
    const wasInterrupted = this.store.has('leaving_user');
    if (wasInterrupted) {
      const userId = this.store.getInt('leaving_user');
      await this.removeData(userId, survivesLogout(userId));
    }
    void this.pendingLogouts.flush();
    return wasInterrupted;
  }

  /** Stores the avatar and the name that the login page shows. */
  private async storeLastUser(avatar: string, nickname: string): Promise<void> {
    await this.attempt(() => this.store.setString('user_avatar', avatar));
    await this.attempt(() => this.store.setString('user_nickname', nickname));
  }

  private async removeData(userId: number, survives: (key: string) => boolean): Promise<void> {
    await this.attempt(() => this.store.setInt('leaving_user', userId));
    await this.attempt(() => this.store.removeExcept(survives));
    await this.attempt(() => this.cache.clearAccount(survives));
    await this.attempt(this.removeFiles);
    await this.attempt(() => this.store.remove('leaving_user'));
  }

  private async attempt(step: () => unknown): Promise<void> {
    try {
      await step();
    } catch (error) {
      this.reportError(error);
    }
  }
}
