import type { Clock, Timer } from '../ports';

const PING_EVERY = 60_000;
const PONG_WITHIN = 10_000;

/** Finds out that a connection is dead although nobody has closed it. */
export class Heartbeat {
  private beat?: Timer;
  private deadline?: Timer;

  constructor(private readonly clock: Clock) {}

  start(ping: () => void, onSilence: () => void): void {
    this.stop();
    this.beat = this.clock.setInterval(() => {
      this.deadline = this.clock.setTimeout(onSilence, PONG_WITHIN);
      ping();
    }, PING_EVERY);
  }

  onPong(): void {
    this.clock.clearTimeout(this.deadline);
  }

  stop(): void {
    this.clock.clearInterval(this.beat);
    this.clock.clearTimeout(this.deadline);
  }
}
