import type { Clock, Timer } from '@/im/client/ports';

/** Real time between two ticks of the clock. */
const TICK_MS = 2;
/** How far the clock advances per tick while the phone only waits. */
const IDLE_TICK_MS = 60;

/** A pending timer. Callers only see it as an opaque `Timer`, which they can pass to `clearTimeout`. */
interface PhoneTimer {
  at: number;
  callback: () => void;
  /** 0 for a timer that fires once. */
  repeatMs: number;
}

/**
 * The clock of a simulated phone. It runs at normal speed while bytes are sent or received, and faster while
 * the phone waits for a reconnect or a lost response. So tests are fast, and a slow machine causes no
 * timeouts.
 */
export class PhoneClock implements Clock {
  private time = Date.now();
  private isBusy = false;
  private readonly timers = new Set<PhoneTimer>();
  private readonly ticker = setInterval(() => this.tick(), TICK_MS);

  recordTraffic(): void {
    this.isBusy = true;
  }

  stop(): void {
    clearInterval(this.ticker);
    this.timers.clear();
  }

  now(): number {
    return this.time;
  }

  setTimeout(callback: () => void, ms: number): Timer {
    return this.set({ at: this.time + ms, callback, repeatMs: 0 });
  }

  setInterval(callback: () => void, ms: number): Timer {
    return this.set({ at: this.time + ms, callback, repeatMs: ms });
  }

  clearTimeout(timer: Timer | undefined): void {
    this.timers.delete(timer as unknown as PhoneTimer);
  }

  clearInterval(timer: Timer | undefined): void {
    this.clearTimeout(timer);
  }

  private set(timer: PhoneTimer): Timer {
    this.timers.add(timer);
    return timer as unknown as Timer;
  }

  private tick(): void {
    this.time += this.isBusy ? TICK_MS : IDLE_TICK_MS;
    this.isBusy = false;
    for (const timer of [...this.timers].sort((one, other) => one.at - other.at)) {
      if (timer.at > this.time || !this.timers.has(timer)) continue;
      if (timer.repeatMs) timer.at = this.time + timer.repeatMs;
      else this.timers.delete(timer);
      timer.callback();
    }
  }
}
