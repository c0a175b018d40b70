import type { Clock, Timer } from '@/im/client/ports';

/** How often the clock moves, in real milliseconds. */
const BEAT = 2;
/** How far it then moves when the phone only waits. */
const LEAP = 60;

interface Alarm {
  at: number;
  callback: () => void;
  /** 0 for an alarm that goes off once. */
  every: number;
}

/**
 * A phone's time in a test. It runs as usual while bytes come and go, and leaps while the phone only waits: for a
 * reconnect, or for an answer that is lost. A slow machine thus makes no answer late.
 */
export class PhoneClock implements Clock {
  private time = Date.now();
  private isBusy = false;
  private readonly alarms = new Set<Alarm>();
  private readonly beat = setInterval(() => this.move(), BEAT);

  /** Bytes were sent or received. */
  noteTraffic(): void {
    this.isBusy = true;
  }

  /** No alarm goes off any more. */
  stop(): void {
    clearInterval(this.beat);
    this.alarms.clear();
  }

  now(): number {
    return this.time;
  }

  setTimeout(callback: () => void, ms: number): Timer {
    return this.set({ at: this.time + ms, callback, every: 0 });
  }

  setInterval(callback: () => void, ms: number): Timer {
    return this.set({ at: this.time + ms, callback, every: ms });
  }

  clearTimeout(timer: Timer | undefined): void {
    this.alarms.delete(timer as unknown as Alarm);
  }

  clearInterval(timer: Timer | undefined): void {
    this.clearTimeout(timer);
  }

  private set(alarm: Alarm): Timer {
    this.alarms.add(alarm);
    return alarm as unknown as Timer;
  }

  private move(): void {
    this.time += this.isBusy ? BEAT : LEAP;
    this.isBusy = false;
    for (const alarm of [...this.alarms].sort((one, other) => one.at - other.at)) {
      if (alarm.at > this.time || !this.alarms.has(alarm)) continue;
      if (alarm.every) alarm.at = this.time + alarm.every;
      else this.alarms.delete(alarm);
      alarm.callback();
    }
  }
}
