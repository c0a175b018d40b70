import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { publishProgress } from './publishProgress';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  publishProgress.finishAll();
  vi.useRealTimers();
});

const percent = () => Math.round(publishProgress.progress * 100);

describe('the progress of a post', () => {
  it('does not decrease when a step starts over', () => {
    const post = publishProgress.add('compress');
    post.update('compress', 0.5);
    expect(percent()).toBe(40);
    post.update('compress', 0.1);
    expect(percent()).toBe(40);
    post.update('upload', 0);
    expect(percent()).toBe(80);
  });

  it('starts at 0 after the previous post has finished, even if it skips a step', () => {
    const previousPost = publishProgress.add('compress');
    previousPost.update('upload', 1);
    publishProgress.finish(previousPost);
    publishProgress.add('upload');
    expect(percent()).toBe(0);
  });

  it('grows slowly up to 99% without updates', () => {
    publishProgress.add('upload');
    vi.advanceTimersByTime(10_000);
    expect(percent()).toBe(15);
    vi.advanceTimersByTime(100_000);
    expect(percent()).toBe(99);
  });

  it('disappears and stops its timer when the post has finished', () => {
    const post = publishProgress.add('compress');
    expect(publishProgress.isActive).toBe(true);
    publishProgress.finish(post);
    expect(publishProgress.isActive).toBe(false);
    expect(vi.getTimerCount()).toBe(0);
  });
});

describe('the combined progress of two posts', () => {
  function addTwoPosts() {
    const first = publishProgress.add('compress');
    first.update('upload', 0);
    const percentBefore = percent();
    const second = publishProgress.add('upload');
    return { first, second, percentBefore };
  }

  it('does not jump back when the second post is added', () => {
    const { percentBefore } = addTwoPosts();
    expect(percentBefore).toBe(80);
    expect(percent()).toBe(80);
  });

  it('grows with each post and reaches 100% together with the last one', () => {
    const { first, second } = addTwoPosts();
    second.update('upload', 0.5);
    const afterUpload = percent();
    expect(afterUpload).toBeGreaterThan(80);
    publishProgress.finish(first);
    expect(percent()).toBeGreaterThan(afterUpload);
    expect(percent()).toBeLessThan(100);
    second.update('publish', 1);
    expect(percent()).toBe(100);
  });

  it('stays visible until both posts have finished', () => {
    const { first, second } = addTwoPosts();
    publishProgress.finish(first);
    expect(publishProgress.isActive).toBe(true);
    publishProgress.finish(second);
    expect(publishProgress.isActive).toBe(false);
  });
});
