import { hasNetwork, type ImPorts, type NetworkKind, type Timer } from '../ports';
import { withTimeout } from './withTimeout';

const CHECK_INTERVAL_MS = 1_000;
const QUERY_TIMEOUT_MS = 5_000;
/**
 * How long the phone must report the same network before a change counts. While a phone switches networks, it
 * reports several states that last only a moment.
 */
const SETTLE_MS = 3_000;

/**
 * After a `regular` check, a new network counts only if it lasts for `SETTLE_MS`. After an `immediate` check,
 * it counts at once, because the client is about to connect.
 */
export type NetworkCheck = 'regular' | 'immediate';

export type NetworkState =
  | 'offline'
  /** The phone has just joined another network, and may leave it again in a moment. */
  | 'switching'
  /** The phone has joined another network since the last check. Connections on the old one no longer work. */
  | 'switched'
  | 'unchanged';

/** Tracks which network the phone uses, and detects when it changes. */
export class Network {
  isOffline = false;
  /**
   * The types of the current networks, sorted and joined into one string for comparison. Empty before the
   * first check.
   */
  private kinds = '';
  /** The number of consecutive checks without a network. */
  private offlineChecks = 0;
  /** When the phone joined its current network. Undefined once `update` has returned `switched`. */
  private joinedAt?: number;
  private checkTimer?: Timer;
  private isChecking = false;

  constructor(private readonly ports: ImPorts) {}

  /** Calls `check` every second until `stopChecks`, but never while an earlier call is running. */
  startChecks(check: () => Promise<void>): void {
    this.checkTimer ??= this.ports.clock.setInterval(async () => {
      if (this.isChecking) return;
      this.isChecking = true;
      try {
        await check();
      } finally {
        this.isChecking = false;
      }
    }, CHECK_INTERVAL_MS);
  }

  stopChecks(): void {
    this.ports.clock.clearInterval(this.checkTimer);
    this.checkTimer = undefined;
  }

  /** Asks the phone for its current networks. Pass the result to `update`, unless it is outdated by then. */
  query(): Promise<readonly NetworkKind[]> {
    return withTimeout(this.ports.clock, QUERY_TIMEOUT_MS, this.ports.networkKinds());
  }

  update(kinds: readonly NetworkKind[], check: NetworkCheck): NetworkState {
    if (hasNetwork(kinds)) this.onNetwork([...kinds].sort().join());
    else this.onNoNetwork(check);
    if (this.isOffline) return 'offline';
    if (this.joinedAt === undefined) return 'unchanged';
    if (check === 'regular' && !this.hasSettled(this.joinedAt)) return 'switching';
    this.joinedAt = undefined;
    return 'switched';
  }

  private onNetwork(kinds: string): void {
    if (this.kinds && this.kinds !== kinds) this.joinedAt = this.ports.clock.now();
    this.kinds = kinds;
    this.offlineChecks = 0;
    this.isOffline = false;
  }

  private onNoNetwork(check: NetworkCheck): void {
    this.offlineChecks++;
    const mayBeInterruption = check === 'regular' && this.offlineChecks === 1;
    if (mayBeInterruption) return;
    this.isOffline = true;
    this.joinedAt = undefined;
    this.kinds = 'none';
  }

  private hasSettled(joinedAt: number): boolean {
    // Phones often adjust their clock when they join a network, so the difference can be negative. Use its
    // absolute value.
    return Math.abs(this.ports.clock.now() - joinedAt) >= SETTLE_MS;
  }
}
