import { expect, it } from 'vitest';
import { compressToSize } from './compressToSize';

/**
 * Compresses a picture. Each pass produces a file of the next of these `sizes`, and the last size repeats.
 */
async function passesFor(size: number, ...sizes: number[]) {
  const passes: string[] = [];
  const encode = async (quality: number, { width, height }: { width: number; height: number }) => {
    passes.push(`${quality} at ${width} x ${height}`);
    return new Blob(['x'.repeat(sizes[Math.min(passes.length, sizes.length) - 1]!)]);
  };
  const { size: result } = await compressToSize(size, 100, encode, { width: 1500, height: 1000 });
  return { result, passes };
}

it('compressToSize encodes a small picture once, and again only if the result exceeds the target', async () => {
  expect(await passesFor(60, 100)).toEqual({ result: 100, passes: ['90 at 1920 x 1080'] });
  expect(await passesFor(60, 120, 99)).toEqual({
    result: 99,
    passes: ['90 at 1920 x 1080', '90 at 1500 x 1000'],
  });
});

it('compressToSize lowers the quality of a large picture, then its size, and stops after 20 passes', async () => {
  expect((await passesFor(500, 300, 200, 100, 99)).passes.at(-1)).toBe('60 at 1500 x 1000');
  const { result, passes } = await passesFor(500, 400);
  expect(result).toBe(400);
  expect(passes).toHaveLength(20);
  expect([9, 10, 17, 18].map((pass) => passes[pass])).toEqual([
    '0 at 1500 x 1000',
    '70 at 1350 x 900',
    '0 at 1350 x 900',
    '70 at 1215 x 810',
  ]);
});
