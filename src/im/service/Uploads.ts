import { observable, runInAction } from 'mobx';

/** The upload progress of messages with files. */
export class Uploads {
  private readonly progress = observable.map<string, number>();

  /** From 0 to 1, or undefined if no file of the message is being uploaded. */
  progressOf(clientMsgNo: string): number | undefined {
    return this.progress.get(clientMsgNo);
  }

  async track<Result>(
    clientMsgNo: string,
    upload: (onProgress: (share: number) => void) => Promise<Result>,
  ): Promise<Result> {
    const onProgress = (share: number) => runInAction(() => this.progress.set(clientMsgNo, share));
    onProgress(0);
    try {
      return await upload(onProgress);
    } finally {
      runInAction(() => this.progress.delete(clientMsgNo));
    }
  }
}
