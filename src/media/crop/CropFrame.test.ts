import { expect, it } from 'vitest';
import { CropFrame } from './CropFrame';

const landscape = { width: 4000, height: 3000 };

it('CropFrame first shows the largest part that fits, from the middle of the picture', () => {
  expect(new CropFrame(landscape, 1).area).toEqual({ x: 500, y: 0, width: 3000, height: 3000 });
  expect(new CropFrame(landscape, 898 / 750).area).toEqual({ x: 747, y: 0, width: 2506, height: 3000 });
  expect(new CropFrame({ width: 99, height: 301 }, 1).area).toEqual({ x: 0, y: 101, width: 99, height: 99 });
});

it('CropFrame never shows an area outside the picture', () => {
  const frame = new CropFrame(landscape, 1);
  frame.move(9, 9);
  expect(frame.area).toEqual({ x: 0, y: 0, width: 3000, height: 3000 });
  frame.zoomBy(0.1);
  frame.move(-9, -9);
  expect(frame.area).toEqual({ x: 1000, y: 0, width: 3000, height: 3000 });
  frame.zoomBy(2, -0.5, -0.5);
  frame.zoomBy(0.5, 0.5, 0.5);
  expect(frame.area).toEqual({ x: 0, y: 0, width: 3000, height: 3000 });
});

it('CropFrame zooms around the given point', () => {
  const frame = new CropFrame(landscape, 1);
  frame.zoomBy(2, -0.5, 0.5);
  expect(frame.area).toEqual({ x: 500, y: 1500, width: 1500, height: 1500 });
  frame.move(0.5, 0);
  expect(frame.area.x).toBe(0);
});
