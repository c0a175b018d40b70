import { retryUntilAnswered } from '@/api/client/Backoff';
import { User } from '@/api/client/user';
import type { KeyValueStore } from '../stores/KeyValueStore';

/**
 * Logouts that the server hasn't confirmed yet. Until then, the
 * session's token still gives access to the account.
 */
export class PendingLogouts {
  constructor(private readonly store: KeyValueStore) {}

  add(token: string): Promise<unknown> {
    return this.save([...this.tokens, token]);
  }

  async flush(): Promise<void> {
    for (const token of this.tokens) {
      await retryUntilAnswered(
        () => User.logout(token),
        () => this.tokens.includes(token),
      );
      await this.save(this.tokens.filter((other) => other !== token));
    }
  }

  private save(tokens: readonly string[]): Promise<unknown> {
    return this.store.setStringList('ended_tokens', tokens);
  }

  private get tokens(): string[] {
    return this.store.getStringList('ended_tokens');
  }
}
