import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { publishProgress } from './publishProgress';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

const percent = () => Math.round(publishProgress.progress * 100);

it('the progress of a post does not decrease when a step starts over', () => {
  const post = publishProgress.add('compress');
  post.update('compress', 0.5);
  expect(percent()).toBe(40);
  post.update('compress', 0.1);
  expect(percent()).toBe(40);
  post.update('upload', 0);
  expect(percent()).toBe(80);
  publishProgress.finish(post);
  expect(publishProgress.isActive).toBe(false);
});

it('the combined progress continues from its value when another post is added, and lasts until both finish', () => {
  const first = publishProgress.add('compress');
  first.update('upload', 0);
  const second = publishProgress.add('upload');
  const values = [percent()];
  second.update('upload', 0.5);
  values.push(percent());
  publishProgress.finish(first);
  values.push(percent());
  expect(publishProgress.isActive).toBe(true);
  second.update('publish', 1);
  values.push(percent());
  expect(values[0]).toBe(80);
  expect(values).toEqual([...values].sort((a, b) => a - b));
  expect(values.at(-1)).toBe(100);
  publishProgress.finish(second);
  expect(publishProgress.isActive).toBe(false);
});

it('the progress starts at 0 after the last post has finished, and grows slowly up to 99% without updates', () => {
  publishProgress.finish(publishProgress.add('compress'));
  const post = publishProgress.add('upload');
  expect(percent()).toBe(0);
  vi.advanceTimersByTime(10_000);
  expect(percent()).toBe(15);
  vi.advanceTimersByTime(100_000);
  expect(percent()).toBe(99);
  publishProgress.finish(post);
  expect(vi.getTimerCount()).toBe(0);
});
