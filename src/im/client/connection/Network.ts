import type { ImPorts, NetworkKind } from '../ports';
import { withTimeout } from './withTimeout';

const QUERY_TIMEOUT = 5_000;
/** A phone that changes networks goes through several states first. */
const SETTLE_TIME = 3_000;

/** What is known of the phone's network. */
export class Network {
  offline = false;
  /** The kinds of the last answer, as one text to compare; empty before the first. */
  kinds = '';
  private looksWithout = 0;
  private changedAt?: number;

  constructor(private readonly ports: ImPorts) {}

  query(): Promise<readonly NetworkKind[]> {
    return withTimeout(this.ports.clock, QUERY_TIMEOUT, this.ports.networkKinds());
  }

  /**
   * Takes in an answer. While `watching`, one answer without a network may be a hiccup, and a new kind of network
   * is a change that has to settle. Otherwise somebody is about to connect and needs to know how it is now.
   */
  apply(kinds: readonly NetworkKind[], watching: boolean): void {
    if (kinds.length > 0 && !kinds.includes('none')) {
      const text = [...kinds].sort().join();
      if (!watching) this.changedAt = undefined;
      else if (this.kinds && this.kinds !== text) this.changedAt = this.ports.clock.now();
      this.kinds = text;
      this.looksWithout = 0;
      this.offline = false;
      return;
    }
    this.looksWithout++;
    if (watching && this.looksWithout < 2) return;
    this.offline = true;
    this.forgetChange();
    this.kinds = 'none';
  }

  /** Whether the connection still runs over the network that the phone had before. */
  get changed(): boolean {
    return this.changedAt !== undefined;
  }

  get settled(): boolean {
    if (this.changedAt === undefined) return false;
    // A new network often sets the phone's clock, and not always forward.
    return Math.abs(this.ports.clock.now() - this.changedAt) >= SETTLE_TIME;
  }

  forgetChange(): void {
    this.changedAt = undefined;
  }
}
