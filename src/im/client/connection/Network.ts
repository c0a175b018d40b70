import type { ImPorts, NetworkKind } from '../ports';
import { withTimeout } from './withTimeout';

const QUERY_TIMEOUT_MS = 5_000;
/** A phone that switches to another network reports several short-lived states first. */
const SETTLE_MS = 3_000;

/** Tracks which network the phone uses, and detects when it changes. */
export class Network {
  isOffline = false;
  /** The current kinds of network as sorted text, for comparison. Empty before the first check. */
  kinds = '';
  private offlineChecks = 0;
  private changedAt?: number;

  constructor(private readonly ports: ImPorts) {}

  query(): Promise<readonly NetworkKind[]> {
    return withTimeout(this.ports.clock, QUERY_TIMEOUT_MS, this.ports.networkKinds());
  }

  /**
   * Records the result of `query`. In a regular check, a first result without a network is ignored, because
   * it may be a short interruption, and another kind of network counts as a change that must settle. Other
   * checks precede a connection, so their result applies immediately.
   */
  apply(kinds: readonly NetworkKind[], isRegularCheck: boolean): void {
    if (kinds.length > 0 && !kinds.includes('none')) {
      const text = [...kinds].sort().join();
      if (!isRegularCheck) this.changedAt = undefined;
      else if (this.kinds && this.kinds !== text) this.changedAt = this.ports.clock.now();
      this.kinds = text;
      this.offlineChecks = 0;
      this.isOffline = false;
      return;
    }
    this.offlineChecks++;
    if (isRegularCheck && this.offlineChecks < 2) return;
    this.isOffline = true;
    this.clearChange();
    this.kinds = 'none';
  }

  /** The network has changed, and the connection still uses the previous one. */
  get hasChanged(): boolean {
    return this.changedAt !== undefined;
  }

  get hasSettled(): boolean {
    if (this.changedAt === undefined) return false;
    // Phones often adjust their clock when they join a network, so the difference can be negative.
    return Math.abs(this.ports.clock.now() - this.changedAt) >= SETTLE_MS;
  }

  clearChange(): void {
    this.changedAt = undefined;
  }
}
