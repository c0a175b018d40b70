import { Code, ConnectError, type Interceptor } from '@connectrpc/connect';

export type Trouble = 'killed' | 'offline' | 'answers lost' | 'answers late';

/** For tests: a phone's line to the gateway, and what can happen on it. */
export class TestLine {
  trouble?: Trouble;
  private readonly late: (() => void)[] = [];

  readonly interceptor: Interceptor = (next) => async (call) => {
    const { trouble } = this;
    if (trouble === 'killed') return new Promise(() => {});
    if (trouble === 'offline') throw noAnswer();
    const answer = await next(call);
    if (trouble === 'answers lost') throw noAnswer();
    if (trouble === 'answers late') await new Promise<void>((resolve) => this.late.push(resolve));
    return answer;
  };

  /** The server has answered, and the phone doesn't know it yet. */
  get hasLate(): boolean {
    return this.late.length > 0;
  }

  mend(): void {
    this.trouble = undefined;
    for (const arrive of this.late.splice(0)) arrive();
  }
}

const noAnswer = () => new ConnectError('', Code.Unavailable);
