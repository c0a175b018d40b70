/** Routers silently drop connections that stay idle for longer than this. */
const IDLE_TIMEOUT_MS = 120_000;
/** If an expected response takes longer than this, the connection counts as dead. */
const RESPONSE_TIMEOUT_MS = 2000;

/**
 * Detects that a connection is dead. Phones often lose a connection without an error, for example when they
 * change the network.
 */
export class Watchdog {
  private lastReceivedAt = Date.now();
  /** Set while a response is expected. */
  private timer?: ReturnType<typeof setTimeout>;
  private readonly waiting: (() => void)[] = [];

  constructor(private readonly closeConnection: () => void) {}

  /** Whether nothing has arrived for a long time. */
  get isSilent(): boolean {
    // The difference is negative if the phone's clock was set back. How long it was silent is then unknown.
    return Math.abs(Date.now() - this.lastReceivedAt) > IDLE_TIMEOUT_MS;
  }

  /** Call this when anything has arrived. */
  onReceived(): void {
    this.lastReceivedAt = Date.now();
    this.stop();
  }

  /** Closes the connection unless something arrives soon. */
  expectResponse(): void {
    this.timer ??= setTimeout(this.closeConnection, RESPONSE_TIMEOUT_MS);
  }

  /** If a response is expected, waits until it has arrived or the connection was closed. */
  async untilDecided(): Promise<void> {
    if (this.timer) await new Promise<void>((resolve) => this.waiting.push(resolve));
  }

  /** Call this when the connection was closed. */
  stop(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
    for (const resolve of this.waiting.splice(0)) resolve();
  }
}
