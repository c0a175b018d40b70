import { expect, it } from 'vitest';
import { publishProgress } from './publishProgress';

it('counts several posts together, never goes back, and begins anew once all have ended', () => {
  const shown: number[] = [];
  const look = () => shown.push(Math.round(publishProgress.progress * 100));
  const first = publishProgress.begin('prepare');
  first.show('prepare', 0.5);
  look();
  first.show('upload', 0);
  look();
  const second = publishProgress.begin('upload');
  look();
  second.show('upload', 0.5);
  look();
  publishProgress.end(first);
  look();
  expect(publishProgress.uploading).toBe(true);
  second.show('publish', 1);
  look();
  publishProgress.end(second);
  expect(shown).toEqual([...shown].sort((a, b) => a - b));
  expect([shown[0], shown[1], shown[2], shown.at(-1)]).toEqual([40, 80, 80, 100]);
  expect(publishProgress.uploading).toBe(false);
  publishProgress.end(publishProgress.begin('prepare'));
  const third = publishProgress.begin('upload');
  expect(publishProgress.progress).toBe(0);
  publishProgress.end(third);
});
