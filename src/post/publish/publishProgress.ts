import { makeAutoObservable, observable } from 'mobx';

/** How much of the whole each step of a job is: making files smaller, sending them, telling the server. */
const steps = { prepare: 0.8, upload: 0.18, publish: 0.02 };
type Step = keyof typeof steps;
const order: Step[] = ['prepare', 'upload', 'publish'];

/** One post on its way. */
export class JobProgress {
  share = 0;

  /** A job whose files are ready begins with a later step: that one then counts from 0. */
  constructor(private readonly first: Step) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  creep(): void {
    if (this.share < ALMOST) this.share = Math.min(this.share + CREEP, ALMOST);
  }

  /** A video that came out too large is made anew: meanwhile the figure stays. */
  show(step: Step, done: number): void {
    const begun = before(this.first);
    this.share = Math.max(this.share, (before(step) + steps[step] * done - begun) / (1 - begun));
  }
}

/** Some steps are long and silent: the figure goes on by so much every 0.1 s, and never to the end by itself. */
const CREEP = 0.0015;
const ALMOST = 0.99;

const before = (step: Step) => order.slice(0, order.indexOf(step)).reduce((sum, one) => sum + steps[one], 0);

/** All posts that are on their way together. What it shows never goes back, also when another one joins. */
class PublishProgress {
  private jobs: JobProgress[] = [];
  private timer?: ReturnType<typeof setInterval>;
  /** What was shown when the latest one joined, and how far all were then. */
  private joined = { shown: 0, done: 0 };

  constructor() {
    makeAutoObservable<this, 'jobs'>(this, { jobs: observable }, { autoBind: true, deep: false });
  }

  get uploading(): boolean {
    return this.jobs.length > 0;
  }

  /** From 0 to 1. */
  get progress(): number {
    const { shown, done } = this.joined;
    return done === 1 ? 1 : shown + ((1 - shown) * (this.done - done)) / (1 - done);
  }

  begin(first: Step): JobProgress {
    const shown = this.uploading ? this.progress : 0;
    if (!this.uploading) this.timer = setInterval(this.creep, 100);
    this.jobs.push(new JobProgress(first));
    this.joined = { shown, done: this.done };
    return this.jobs.at(-1)!;
  }

  /** Sent or failed. The others go on counting it until all have ended. */
  end(job: JobProgress): void {
    job.share = 1;
    if (this.jobs.some(({ share }) => share < 1)) return;
    this.jobs = [];
    clearInterval(this.timer);
  }

  /** Their account leaves. */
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
