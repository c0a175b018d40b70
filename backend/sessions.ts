import { createHash, randomBytes } from 'node:crypto';
import type { Clock } from './clock';
import type { Collection, Store } from './store';

interface Session {
  userId: number;
  at: number;
}

/** Who is logged in. The store keeps only a hash of each token, so that its file lets nobody in. */
export class Sessions {
  private readonly sessions: Collection<Session>;

  constructor(
    store: Store,
    private readonly now: Clock,
    collection = 'sessions',
  ) {
    this.sessions = store.collection(collection);
  }

  /** A new token. Older ones stay good: a phone that logs in again silently goes on with its old one. */
  start(userId: number): string {
    const token = randomBytes(24).toString('base64url');
    this.sessions.put(hash(token), { userId, at: this.now() });
    return token;
  }

  userOf(token: string): number | undefined {
    return this.sessions.get(hash(token))?.userId;
  }

  end(token: string): void {
    this.sessions.delete(hash(token));
  }

  endAll(userId: number): void {
    for (const [key, session] of [...this.sessions.entries()]) {
      if (session.userId === userId) this.sessions.delete(key);
    }
  }
}

const hash = (token: string) => createHash('sha256').update(token).digest('base64url');
