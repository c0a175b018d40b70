import { observable, runInAction } from 'mobx';

/** How far the files of messages are on their way to the server. */
export class Uploads {
  private readonly shares = observable.map<string, number>();

  /** From 0 to 1; nothing for a message that sends no file just now. */
  shareOf(clientMsgNo: string): number | undefined {
    return this.shares.get(clientMsgNo);
  }

  async follow<Result>(
    clientMsgNo: string,
    upload: (onProgress: (share: number) => void) => Promise<Result>,
  ): Promise<Result> {
    const tell = (share: number) => runInAction(() => this.shares.set(clientMsgNo, share));
    tell(0);
    try {
      return await upload(tell);
    } finally {
      runInAction(() => this.shares.delete(clientMsgNo));
    }
  }
}
