import type { ImPorts, Timer } from '../ports';

const BASE_DELAY = 1_500;
const MAX_DELAY = 15_000;

/** Tries again with exponential backoff. */
export class Reconnect {
  private failures = 0;
  private timer?: Timer;

  constructor(
    private readonly ports: ImPorts,
    private readonly connect: () => void,
  ) {}

  schedule(): void {
    if (this.timer) return;
    this.timer = this.ports.clock.setTimeout(() => {
      this.timer = undefined;
      this.connect();
    }, this.nextDelay());
  }

  cancel(): void {
    this.ports.clock.clearTimeout(this.timer);
    this.timer = undefined;
  }

  onSuccess(): void {
    this.failures = 0;
  }

  private nextDelay(): number {
    const planned = Math.min(BASE_DELAY * 2 ** Math.min(this.failures++, 4), MAX_DELAY);
    // Jitter, 20% either way, so that all clients of a restarted server don't return at the same moment.
    return Math.min(MAX_DELAY, Math.round(planned * (0.8 + 0.4 * this.ports.random())));
  }
}
