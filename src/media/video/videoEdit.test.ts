import { expect, it } from 'vitest';
import { Clip } from './Clip';
import { frameAt, frameTimes } from './frameStrip';

const partOf = ({ start, end }: Clip) => [start, end];

it('never takes more than 30 seconds: the other handle follows, and none passes it', () => {
  const clip = new Clip(45);
  expect(partOf(clip)).toEqual([0, 30]);
  clip.setEnd(40);
  expect(partOf(clip)).toEqual([10, 40]);
  clip.setStart(4);
  expect(partOf(clip)).toEqual([4, 34]);
  clip.setStart(60);
  expect(partOf(clip)).toEqual([33, 34]);
  clip.setEnd(-5);
  expect(partOf(clip)).toEqual([33, 34]);
  clip.setEnd(99);
  expect(partOf(clip)).toEqual([33, 45]);
});

it('offers a picture for each second, fifteen at most, and one of the shortest video', () => {
  expect([0.4, 7, 20, 60].map((duration) => frameTimes(duration).length)).toEqual([1, 7, 15, 15]);
  expect(frameTimes(60).slice(0, 3)).toEqual([0, 4, 8]);
});

it('finds the picture under a finger, the chosen one being wider', () => {
  // Five pictures of 65, and 10 more for the chosen one.
  expect([0, 64, 66, 74, 76].map((x) => frameAt(x, 5, 0))).toEqual([0, 0, 0, 0, 1]);
  expect([64, 66, 334, 336].map((x) => frameAt(x, 5, 4))).toEqual([0, 1, 4, undefined]);
});
