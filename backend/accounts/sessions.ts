import { createHash, randomBytes } from 'node:crypto';
import type { Clock } from '../clock';
import type { Collection, Store } from '../storage/store';

interface Session {
  userId: number;
  at: number;
  /** The session that asked for it, and with which it ends. */
  within?: string;
}

/** Who is logged in. The store keeps only a hash of each token, so that its file lets nobody in. */
export class Sessions {
  private readonly sessions: Collection<Session>;

  constructor(
    store: Store,
    private readonly now: Clock,
    collection = 'sessions',
    private readonly outer?: Sessions,
  ) {
    this.sessions = store.collection(collection);
  }

  /** A new token. Older ones stay good: a phone that logs in again silently goes on with its old one. */
  start(userId: number, within?: string): string {
    const token = randomBytes(24).toString('base64url');
    this.sessions.put(sessionId(token), { userId, at: this.now(), within: within && sessionId(within) });
    return token;
  }

  userOf(token: string): number | undefined {
    return this.find(sessionId(token))?.userId;
  }

  /** When the session began; 0 for one that is over. */
  startOf(id: string): number {
    return this.find(id)?.at ?? 0;
  }

  end(token: string): void {
    this.sessions.delete(sessionId(token));
  }

  /** Of all phones, or of all but the one with this token. */
  endAll(userId: number, but = ''): void {
    for (const [key, session] of [...this.sessions.entries()]) {
      if (session.userId === userId && key !== sessionId(but)) this.sessions.delete(key);
    }
  }

  private find(id: string): Session | undefined {
    const session = this.sessions.get(id);
    const isOver = session?.within && !this.outer?.sessions.has(session.within);
    return isOver ? undefined : session;
  }
}

/** By this a session can be remembered: it lets nobody in. */
export const sessionId = (token: string) => createHash('sha256').update(token).digest('base64url');
