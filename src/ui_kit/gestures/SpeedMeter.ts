/** The speed of a finger or mouse is averaged over this period. */
const WINDOW_MS = 80;

interface TimedPosition {
  time: number;
  x: number;
  y: number;
}

export class SpeedMeter {
  private recent: TimedPosition[] = [];

  get lastPosition(): { x: number; y: number } | undefined {
    return this.recent.at(-1);
  }

  /** In pixels per second. 0 if the last movement was too long ago. */
  get speed(): { x: number; y: number } {
    const [first, last] = [this.recent[0], this.recent.at(-1)];
    if (!first || !last || performance.now() - last.time > WINDOW_MS) return { x: 0, y: 0 };
    const seconds = Math.max(last.time - first.time, 1) / 1000;
    return { x: (last.x - first.x) / seconds, y: (last.y - first.y) / seconds };
  }

  reset(): void {
    this.recent = [];
  }

  record(x: number, y: number): void {
    const time = performance.now();
    this.recent = [...this.recent.filter((position) => time - position.time < WINDOW_MS), { time, x, y }];
  }
}
