/** A simulated fault: calls fail or take longer, to test how the app copes. */
export interface Fault {
  /** Path of the method, such as "/feed.v1.Post/LikePost", or the beginning of several paths. */
  path: string;
  /** If set, only calls by this user are affected. */
  userId?: number;
  /** The gRPC status code of the error. Without it, the call is delayed but succeeds. */
  code?: number;
  message?: string;
  /** How long the call waits before it continues or fails. */
  delayMs?: number;
  /** Number of affected calls. Without it, the fault stays until it is cleared. */
  count?: number;
}

export class Faults {
  private faults: Fault[] = [];

  add(fault: Fault): void {
    this.faults.push(fault);
  }

  clear(): void {
    this.faults = [];
  }

  /** Returns the fault that affects this call, if any. A fault with a `count` ends after that many calls. */
  take(path: string, caller: number): Fault | undefined {
    const fault = this.faults.find(
      (candidate) => path.startsWith(candidate.path) && (candidate.userId ?? caller) === caller,
    );
    if (fault?.count !== undefined) {
      fault.count -= 1;
      if (fault.count <= 0) this.faults = this.faults.filter((other) => other !== fault);
    }
    return fault;
  }
}
