/*
 * Every 60 s a ping goes out and a 10 s timeout starts; onPong ends it, otherwise onTimeout runs.
 */
import type { Clock, Timer } from '../ports';

const PING_INTERVAL_MS = 60_000;
const PONG_TIMEOUT_MS = 10_000;

/** Pings the server to detect connections that broke without being closed. */
export class Heartbeat {
  private pingTimer?: Timer;
  private pongTimer?: Timer;

  constructor(private readonly clock: Clock) {}

  start(ping: () => void, onTimeout: () => void): void {
    this.stop();
    this.pingTimer = this.clock.setInterval(() => {
      // Set before the ping, so that onPong finds it even if the answer arrives during the call.
      this.pongTimer = this.clock.setTimeout(onTimeout, PONG_TIMEOUT_MS);
      ping();
    }, PING_INTERVAL_MS);
  }

  onPong(): void {
    this.clock.clearTimeout(this.pongTimer);
  }

  stop(): void {
    this.clock.clearInterval(this.pingTimer);
    this.clock.clearTimeout(this.pongTimer);
  }
}
