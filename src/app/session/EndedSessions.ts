/*
 * Keeps the tokens of ended sessions in the key-value store and logs them out on the server one
 * after another, dropping each from the list after its turn.
 */
import { retryUntilAnswered } from '@/api/client/untilReachable';
import { User } from '@/api/client/user';
import type { KeyValueStore } from '../stores/KeyValueStore';

/** Logouts of which the server must still hear: until then the session's token opens the account. */
export class EndedSessions {
  constructor(private readonly store: KeyValueStore) {}

  note(token: string): Promise<unknown> {
    return this.keep([...this.tokens, token]);
  }

  async tell(): Promise<void> {
    for (const token of this.tokens) {
      await retryUntilAnswered(
        () => User.logout(token),
        () => this.tokens.includes(token),
      );
      // Reads the list again, because `note` may have added a token during the wait. Duplicates of
      // this token go with it.
      await this.keep(this.tokens.filter((other) => other !== token));
    }
  }

  private keep(tokens: readonly string[]): Promise<unknown> {
    return this.store.setStringList('ended_tokens', tokens);
  }

  private get tokens(): string[] {
    return this.store.getStringList('ended_tokens');
  }
}
