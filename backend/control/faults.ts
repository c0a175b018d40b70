/** Trouble on demand: calls that fail or take long, for tests and for people who want to see how the app copes. */
export interface Fault {
  /** Which calls: a path such as "/feed.v1.Post/LikePost", or the beginning of one. */
  path: string;
  /** Whose calls; without it everybody's. */
  userId?: number;
  /** Status code; without one the call is only slow. */
  code?: number;
  message?: string;
  /** Milliseconds before the call goes on or fails. */
  delay?: number;
  /** How many calls it hits; without a number all of them until it is taken away. */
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

  /** The fault that this call meets, which counts as one hit. */
  meet(path: string, caller: number): Fault | undefined {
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
