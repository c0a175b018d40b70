import type { ImPorts, Timer } from '../ports';

const BASE_DELAY_MS = 1_500;
const MAX_DELAY_MS = 15_000;

/** Schedules reconnects with exponential backoff. */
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
    const planned = Math.min(BASE_DELAY_MS * 2 ** this.failures++, MAX_DELAY_MS);
    // 20% jitter, so that the clients of a restarted server don't all reconnect at the same moment.
    return Math.min(MAX_DELAY_MS, Math.round(planned * (0.8 + 0.4 * this.ports.random())));
  }
}
