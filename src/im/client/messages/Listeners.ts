import { errorType } from '../connection/logFailure';
import type { Log } from '../ports';

/**
 * Who wants to hear of one kind of event. Registering under a known key replaces that listener in its place.
 */
export class Listeners<Event extends unknown[]> {
  private readonly byKey = new Map<string, (...event: Event) => void>();

  constructor(
    private readonly log: Log,
    private readonly name = 'Listener',
  ) {}

  /** Returns the way to stop. */
  add(key: string, listener: (...event: Event) => void): () => void {
    this.byKey.set(key, listener);
    return () => {
      if (this.byKey.get(key) === listener) this.byKey.delete(key);
    };
  }

  /** A listener that fails doesn't stop the others. */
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
