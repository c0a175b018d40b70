import type { Clock, Timer } from '../ports';

const PING_INTERVAL = 60_000;
const PONG_TIMEOUT = 10_000;

/** Finds out that a connection is dead although nobody has closed it. */
export class Heartbeat {
  private beat?: Timer;
  private deadline?: Timer;

  constructor(private readonly clock: Clock) {}

  start(ping: () => void, onSilence: () => void): void {
    this.stop();
    this.beat = this.clock.setInterval(() => {
      this.deadline = this.clock.setTimeout(onSilence, PONG_TIMEOUT);
      ping();
    }, PING_INTERVAL);
  }

  onPong(): void {
    this.clock.clearTimeout(this.deadline);
  }

  stop(): void {
    this.clock.clearInterval(this.beat);
    this.clock.clearTimeout(this.deadline);
  }
}
