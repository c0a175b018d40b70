/** Recognizes when the user presses the same thing twice in quick succession. */
export class DoublePress<Target = void> {
  private firstPress?: { target: Target; time: number };

  constructor(private readonly maxIntervalMs: number) {}

  /** Returns true if this is the second press. A third quick press starts a new double press. */
  press(target: Target): boolean {
    const time = performance.now();
    const first = this.firstPress;
    const isSecond = first !== undefined && first.target === target && time - first.time < this.maxIntervalMs;
    this.firstPress = isSecond ? undefined : { target, time };
    return isSecond;
  }
}
