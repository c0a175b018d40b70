import { Code, ConnectError, type Interceptor } from '@connectrpc/connect';

export type NetworkFault = 'killed' | 'offline' | 'replies lost' | 'replies delayed';

/** For tests: simulates faults in the connection between a phone and the gateway. */
export class FaultyNetwork {
  fault?: NetworkFault;
  private readonly delayedReplies: (() => void)[] = [];

  readonly interceptor: Interceptor = (next) => async (call) => {
    const { fault } = this;
    if (fault === 'killed') return new Promise(() => {});
    if (fault === 'offline') throw connectionError();
    const reply = await next(call);
    if (fault === 'replies lost') throw connectionError();
    if (fault === 'replies delayed') await new Promise<void>((resolve) => this.delayedReplies.push(resolve));
    return reply;
  };

  /** True while the server has answered a call, but the phone hasn't received the reply. */
  get hasDelayedReplies(): boolean {
    return this.delayedReplies.length > 0;
  }

  repair(): void {
    this.fault = undefined;
    for (const deliver of this.delayedReplies.splice(0)) deliver();
  }
}

const connectionError = () => new ConnectError('', Code.Unavailable);
