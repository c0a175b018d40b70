import { Code, ConnectError, type Interceptor } from '@connectrpc/connect';

export type NetworkFault = 'killed' | 'offline' | 'replies lost' | 'replies delayed';

/** For tests: a phone's line to the gateway, and what can happen on it. */
export class FaultyNetwork {
  fault?: NetworkFault;
  private readonly late: (() => void)[] = [];

  readonly interceptor: Interceptor = (next) => async (call) => {
    const { fault } = this;
    if (fault === 'killed') return new Promise(() => {});
    if (fault === 'offline') throw noAnswer();
    const answer = await next(call);
    if (fault === 'replies lost') throw noAnswer();
    if (fault === 'replies delayed') await new Promise<void>((resolve) => this.late.push(resolve));
    return answer;
  };

  /** The server has answered, and the phone doesn't know it yet. */
  get hasDelayedReplies(): boolean {
    return this.late.length > 0;
  }

  repair(): void {
    this.fault = undefined;
    for (const arrive of this.late.splice(0)) arrive();
  }
}

const noAnswer = () => new ConnectError('', Code.Unavailable);
