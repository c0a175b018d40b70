import { makeAutoObservable, observable } from 'mobx';

/** How much of the total progress each step takes: compressing files, uploading them, and publishing the post. */
const steps = { prepare: 0.8, upload: 0.18, publish: 0.02 };
type Step = keyof typeof steps;
const order: Step[] = ['prepare', 'upload', 'publish'];

/** The progress of one post. */
export class JobProgress {
  share = 0;

  /** A post whose files are already compressed starts with a later step. Its progress then begins at 0 there. */
  constructor(private readonly first: Step) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  creep(): void {
    if (this.share < MAX_CREEP) this.share = Math.min(this.share + CREEP, MAX_CREEP);
  }

  /** Never lowers the progress: a video that is still too large is compressed again from the start. */
  show(step: Step, done: number): void {
    const start = startOf(this.first);
    this.share = Math.max(this.share, (startOf(step) + steps[step] * done - start) / (1 - start));
  }
}

/** Some steps report no progress for long. To show that the app is working, the progress grows by this every 0.1 s. */
const CREEP = 0.0015;
const MAX_CREEP = 0.99;

const startOf = (step: Step) => order.slice(0, order.indexOf(step)).reduce((sum, one) => sum + steps[one], 0);

/** The combined progress of all pending posts. It never decreases, even when another post is added. */
class PublishProgress {
  private jobs: JobProgress[] = [];
  private timer?: ReturnType<typeof setInterval>;
  /** The shown and the actual progress at the time when the latest post was added. */
  private baseline = { shown: 0, done: 0 };

  constructor() {
    makeAutoObservable<this, 'jobs'>(this, { jobs: observable }, { autoBind: true, deep: false });
  }

  get uploading(): boolean {
    return this.jobs.length > 0;
  }

  /** From 0 to 1. */
  get progress(): number {
    const { shown, done } = this.baseline;
    return done === 1 ? 1 : shown + ((1 - shown) * (this.done - done)) / (1 - done);
  }

  begin(first: Step): JobProgress {
    const shown = this.uploading ? this.progress : 0;
    if (!this.uploading) this.timer = setInterval(this.creep, 100);
    this.jobs.push(new JobProgress(first));
    this.baseline = { shown, done: this.done };
    return this.jobs.at(-1)!;
  }

  /** Marks a post as finished, successfully or not. It counts as complete until all others are finished, too. */
  end(job: JobProgress): void {
    job.share = 1;
    if (this.jobs.some(({ share }) => share < 1)) return;
    this.jobs = [];
    clearInterval(this.timer);
  }

  /** Called on logout. */
  endAll(): void {
    for (const job of this.jobs) this.end(job);
  }

  private creep(): void {
    for (const job of this.jobs) job.creep();
  }

  private get done(): number {
    return this.jobs.reduce((sum, { share }) => sum + share, 0) / this.jobs.length;
  }
}

export const publishProgress = new PublishProgress();
