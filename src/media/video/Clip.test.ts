/*
 * Checks how the two ends of a clip limit and push each other, on a video of 45 seconds.
 */
import { describe, expect, it } from 'vitest';
import { Clip } from './Clip';

describe('a clip of a long video', () => {
  it('initially contains the first 30 seconds', () => {
    expect(new Clip(45)).toMatchObject({ start: 0, end: 30 });
  });

  it('stays at most 30 seconds long when the user drags its end', () => {
    const clip = new Clip(45);
    // The start follows to 40 - 30 = 10.
    clip.setEnd(40);
    expect(clip).toMatchObject({ start: 10, end: 40 });
  });

  it('stays at most 30 seconds long when the user drags its start', () => {
    const clip = new Clip(45, { start: 10, end: 40 });
    clip.setStart(4);
    expect(clip).toMatchObject({ start: 4, end: 34 });
  });

  it('stays at least one second long when the user drags its start or end', () => {
    const clip = new Clip(45, { start: 4, end: 34 });
    // The start is held at 34 - 1 = 33, and the end doesn't give way. Likewise, -5 becomes 33 + 1
    // = 34 below.
    clip.setStart(60);
    expect(clip).toMatchObject({ start: 33, end: 34 });
    clip.setEnd(-5);
    expect(clip).toMatchObject({ start: 33, end: 34 });
  });

  it('never extends beyond the end of the video', () => {
    const clip = new Clip(45, { start: 33, end: 34 });
    clip.setEnd(99);
    expect(clip).toMatchObject({ start: 33, end: 45 });
  });
});
