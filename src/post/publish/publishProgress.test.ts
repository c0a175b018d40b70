/*
 * Checks that the shared publish progress never drops while posts are active, also grows without
 * reports, and ends once the posts have finished. Each test gets a new `PublishProgress` and fake
 * timers, so no posts carry over. The tests move posts with `update`, `finish` or the fake clock,
 * then read the rounded percentage.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { PublishProgress } from './publishProgress';

let publishProgress: PublishProgress;
beforeEach(() => {
  // The fake clock must be in place before the first `add`, because that call starts the interval.
  vi.useFakeTimers();
  publishProgress = new PublishProgress();
});
afterEach(() => {
  vi.useRealTimers();
});

const percent = () => Math.round(publishProgress.progress * 100);

describe('the progress bar of a post that is being published', () => {
  it('doesn’t move backwards if the compression restarts', () => {
    const post = publishProgress.add('compress');
    post.update('compress', 0.5);
    expect(percent()).toBe(40);
    post.update('compress', 0.1);
    // 0.1 of the compression is only 0.08 of the whole, so the 0.4 already reached stays.
    expect(percent()).toBe(40);
    post.update('upload', 0);
    expect(percent()).toBe(80);
  });

  it('starts at 0% for each new post', () => {
    const previousPost = publishProgress.add('compress');
    previousPost.update('upload', 1);
    publishProgress.finish(previousPost);
    publishProgress.add('upload');
    expect(percent()).toBe(0);
  });

  it('advances slowly up to 99% even if the upload reports no progress', () => {
    publishProgress.add('upload');
    vi.advanceTimersByTime(10_000);
    // 10,000 ms are 100 ticks of 0.0015 each, which makes 0.15.
    expect(percent()).toBe(15);
    vi.advanceTimersByTime(100_000);
    expect(percent()).toBe(99);
  });

  it('disappears when the post is published', () => {
    const post = publishProgress.add('compress');
    expect(publishProgress.isActive).toBe(true);
    publishProgress.finish(post);
    expect(publishProgress.isActive).toBe(false);
    expect(vi.getTimerCount()).toBe(0);
  });
});

describe('the shared progress bar of two posts that are being published', () => {
  function addTwoPosts() {
    const first = publishProgress.add('compress');
    first.update('upload', 0);
    const percentBefore = percent();
    // The new post halves the average from 0.8 to 0.4. `add` stores both the shown 0.8 and this
    // 0.4 as the new starting point.
    const second = publishProgress.add('upload');
    return { first, second, percentBefore };
  }

  it('doesn’t move backwards when the second post is added', () => {
    const { percentBefore } = addTwoPosts();
    expect(percentBefore).toBe(80);
    expect(percent()).toBe(80);
  });

  it('advances with each post, and reaches 100% when both posts are published', () => {
    const { first, second } = addTwoPosts();
    second.update('upload', 0.5);
    // The second post is at 0.09 / 0.2 = 0.45, so the average is 0.625 and the bar shows about 0.8
    // + 0.2 * 0.225 / 0.6 = 0.875.
    const afterUpload = percent();
    expect(afterUpload).toBeGreaterThan(80);
    publishProgress.finish(first);
    expect(percent()).toBeGreaterThan(afterUpload);
    expect(percent()).toBeLessThan(100);
    // `finish` would empty the list and leave no average to read, so `update` completes this post.
    second.update('publish', 1);
    expect(percent()).toBe(100);
  });

  it('stays visible until both posts are published', () => {
    const { first, second } = addTwoPosts();
    publishProgress.finish(first);
    expect(publishProgress.isActive).toBe(true);
    publishProgress.finish(second);
    expect(publishProgress.isActive).toBe(false);
  });
});
