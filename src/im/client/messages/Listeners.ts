import { errorType } from '../connection/logFailure';
import type { Log } from '../ports';

/**
 * The listeners of one event. Each has a key, and a new listener replaces the previous one with the same key.
 */
export class Listeners<Event extends unknown[]> {
  private readonly byKey = new Map<string, (...event: Event) => void>();

  constructor(
    private readonly log: Log,
    private readonly name = 'Listener',
  ) {}

  /** Returns a function that removes the listener. */
  add(key: string, listener: (...event: Event) => void): () => void {
    this.byKey.set(key, listener);
    return () => {
      if (this.byKey.get(key) === listener) this.byKey.delete(key);
    };
  }

  /** Calls all listeners, even if one of them throws. */
  notify(...event: Event): void {
    for (const [key, listener] of [...this.byKey]) {
      try {
        listener(...event);
      } catch (error) {
        this.log.error(`${this.name} failed: ${errorType(error)} (${key})`);
      }
    }
  }
}
