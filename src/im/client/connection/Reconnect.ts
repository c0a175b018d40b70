import type { ImPorts, Timer } from '../ports';

const BASE = 1_500;
const LONGEST = 15_000;

/** Tries again after a while that doubles with each failure. */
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
    const planned = Math.min(BASE * 2 ** Math.min(this.failures++, 4), LONGEST);
    // 20% either way, so that all clients of a restarted server don't return at the same moment.
    return Math.min(LONGEST, Math.round(planned * (0.8 + 0.4 * this.ports.random())));
  }
}
