export interface DebouncedCommitOptions<Value> {
  /** Writes a value to the server; false when it was refused. Whoever writes tells the user why. */
  onCommit: (value: Value) => Promise<boolean>;
  /**
   * The server has answered, and the user has chosen nothing newer meanwhile: this is the value that holds.
   * After a refusal it is the old one, and the control must show it again.
   */
  onSettled: (value: Value) => void;
}

/** How long the user must leave a control alone before his choice is sent. */
export const COMMIT_DELAY = 2000;

/**
 * A switch or a like that shows a change at once and sends it later: a burst of taps costs one request, and none
 * when it ends where it began. Requests never overlap.
 */
export class DebouncedCommit<Value> {
  pendingValue: Value;
  private timer?: ReturnType<typeof setTimeout>;
  private isDue = false;
  private running?: Promise<void>;

  constructor(
    /** What the server has. */
    public committedValue: Value,
    private readonly options: DebouncedCommitOptions<Value>,
  ) {
    this.pendingValue = committedValue;
  }

  /** The user has made a choice that the server hasn't answered yet. */
  get isOpen(): boolean {
    return this.timer !== undefined || this.isDue || this.running !== undefined;
  }

  /** The user's choice, which is shown already. */
  set(value: Value, delay = COMMIT_DELAY): void {
    this.pendingValue = value;
    clearTimeout(this.timer);
    this.timer = setTimeout(() => void this.flush(), delay);
  }

  /** Sends at once what still waits. Done when the server has answered. */
  flush(): Promise<void> {
    if (this.timer !== undefined) {
      clearTimeout(this.timer);
      this.timer = undefined;
      this.isDue = true;
    }
    if (this.isDue) this.running ??= this.commitDue();
    return this.running ?? Promise.resolve();
  }

  private async commitDue(): Promise<void> {
    try {
      while (this.isDue) {
        this.isDue = false;
        await this.commit(this.pendingValue);
      }
    } finally {
      this.running = undefined;
    }
  }

  private async commit(value: Value): Promise<void> {
    try {
      if (value === this.committedValue || (await this.options.onCommit(value))) this.committedValue = value;
    } finally {
      const hasNewer = this.timer !== undefined || this.isDue;
      if (!hasNewer) {
        this.pendingValue = this.committedValue;
        this.options.onSettled(this.committedValue);
      }
    }
  }
}
