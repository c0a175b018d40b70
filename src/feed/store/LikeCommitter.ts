import { COMMIT_DELAY, DebouncedCommit } from '@/app/commits/DebouncedCommit';

export interface LikeCommitterOptions {
  /** Tells the server; false when it refused. */
  send: (id: number, like: boolean) => Promise<boolean>;
  /** Shows the state that holds after the server's answer. Likely it shows already. */
  show: (id: number, like: boolean) => void;
}

/** The likes, of posts or of comments, that the server has yet to hear of. */
export class LikeCommitter {
  private readonly commits = new Map<number, DebouncedCommit<boolean>>();

  constructor(private readonly options: LikeCommitterOptions) {}

  /** A tap whose like, or its end, is shown already. */
  toggle(id: number, like: boolean, delay = COMMIT_DELAY): void {
    let commit = this.commits.get(id);
    if (!commit) {
      commit = new DebouncedCommit(!like, {
        onCommit: (value) => this.options.send(id, value),
        onSettled: (value) => {
          this.commits.delete(id);
          this.options.show(id, value);
        },
      });
      this.commits.set(id, commit);
    }
    commit.set(like, delay);
  }

  /** Until the server has answered, the user's own tap counts and not what a list says. */
  isPending(id: number): boolean {
    return this.commits.has(id);
  }

  /** What the user has chosen, for as long as that counts. */
  pendingLike(id: number): boolean | undefined {
    return this.commits.get(id)?.pendingValue;
  }

  async flush(id: number): Promise<void> {
    await this.commits.get(id)?.flush();
  }

  /** Before the app or a page goes away. */
  async flushAll(): Promise<void> {
    await Promise.all([...this.commits.values()].map((commit) => commit.flush()));
  }
}
