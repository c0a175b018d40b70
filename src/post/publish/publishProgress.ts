import { makeAutoObservable, observable } from 'mobx';

type Step = 'compress' | 'upload' | 'publish';

/** Where each step starts and ends within the whole progress. Compressing takes by far the longest. */
const steps: Record<Step, { start: number; end: number }> = {
  compress: { start: 0, end: 0.8 },
  upload: { start: 0.8, end: 0.98 },
  publish: { start: 0.98, end: 1 },
};

// Some steps report no progress for a long time. To show that the app is working, the progress also grows by
// itself.
const TICK_MS = 100;
const GROWTH_PER_TICK = 0.0015;
const MAX_GROWN_PROGRESS = 0.99;

/** The progress of one post, from 0 to 1. */
export class PostProgress {
  value = 0;

  /**
   * `firstStep` is `upload` if all files are already compressed. The progress is 0 at the start of that step.
   */
  constructor(private readonly firstStep: Step) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  /** `stepProgress` is from 0 to 1. Updates never lower the progress, even if a step starts over. */
  update(step: Step, stepProgress: number): void {
    const { start, end } = steps[step];
    const total = start + (end - start) * stepProgress;
    const origin = steps[this.firstStep].start;
    this.value = Math.max(this.value, (total - origin) / (1 - origin));
  }

  grow(): void {
    if (this.value < MAX_GROWN_PROGRESS)
      this.value = Math.min(this.value + GROWTH_PER_TICK, MAX_GROWN_PROGRESS);
  }

  complete(): void {
    this.value = 1;
  }
}

/** The combined progress of all posts that are being published. */
export class PublishProgress {
  private posts: PostProgress[] = [];
  private timer?: ReturnType<typeof setInterval>;
  /** The values of `progress` and `average` when the latest post was added. */
  private atLastAdd = { progress: 0, average: 0 };

  constructor() {
    makeAutoObservable<this, 'posts'>(this, { posts: observable }, { autoBind: true, deep: false });
  }

  get isActive(): boolean {
    return this.posts.length > 0;
  }

  /**
   * The shown progress, from 0 to 1. Read it only while `isActive`. Unlike the average of all posts, the shown
   * progress doesn't fall when another post is added.
   */
  get progress(): number {
    const { progress, average } = this.atLastAdd;
    const shareOfRest = (this.average - average) / (1 - average);
    return progress + (1 - progress) * shareOfRest;
  }

  add(firstStep: Step): PostProgress {
    const progress = this.isActive ? this.progress : 0;
    if (!this.isActive) this.timer = setInterval(this.grow, TICK_MS);
    const post = new PostProgress(firstStep);
    this.posts.push(post);
    this.atLastAdd = { progress, average: this.average };
    return post;
  }

  /**
   * Call this even if the post couldn't be published. The progress disappears when all posts have finished.
   */
  finish(post: PostProgress): void {
    post.complete();
    if (this.posts.some(({ value }) => value < 1)) return;
    this.posts = [];
    clearInterval(this.timer);
  }

  private grow(): void {
    for (const post of this.posts) post.grow();
  }

  private get average(): number {
    return this.posts.reduce((sum, { value }) => sum + value, 0) / this.posts.length;
  }
}

export const publishProgress = new PublishProgress();
