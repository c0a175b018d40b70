import { createHash, randomBytes } from 'node:crypto';
import type { Clock } from '../clock';
import type { Collection, Store } from '../storage/store';

interface Session {
  userId: number;
  at: number;
  /** Id of the parent session. This session becomes invalid when the parent session ends. */
  within?: string;
}

/** Login sessions. Only hashes of the tokens are stored, so the stored data can't be used to log in. */
export class Sessions {
  private readonly sessions: Collection<Session>;

  constructor(
    store: Store,
    private readonly now: Clock,
    collection = 'sessions',
    private readonly parentSessions?: Sessions,
  ) {
    this.sessions = store.collection(collection);
  }

  /**
   * Starts a session and returns its token. Older sessions stay valid, because a phone may still use its old
   * token after an automatic login.
   */
  start(userId: number, parentToken?: string): string {
    const token = randomBytes(24).toString('base64url');
    const within = parentToken && sessionId(parentToken);
    this.sessions.put(sessionId(token), { userId, at: this.now(), within });
    return token;
  }

  userOf(token: string): number | undefined {
    return this.find(sessionId(token))?.userId;
  }

  /** When the session started, or 0 if it has ended. */
  startOf(id: string): number {
    return this.find(id)?.at ?? 0;
  }

  end(token: string): void {
    this.sessions.delete(sessionId(token));
  }

  /** Ends all sessions of a user, except for the one with this token. */
  endAll(userId: number, exceptToken = ''): void {
    for (const [key, session] of [...this.sessions.entries()]) {
      if (session.userId === userId && key !== sessionId(exceptToken)) this.sessions.delete(key);
    }
  }

  private find(id: string): Session | undefined {
    const session = this.sessions.get(id);
    const hasParentEnded = session?.within && !this.parentSessions?.sessions.has(session.within);
    return hasParentEnded ? undefined : session;
  }
}

/** Identifies a session without revealing its token. */
export const sessionId = (token: string) => createHash('sha256').update(token).digest('base64url');
