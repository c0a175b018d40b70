/*
 * Runs `compressToSize` with a fake encoder that returns files of preset sizes and records the
 * quality and bounds of each pass, so that the tests can compare the order of the passes.
 */
import { describe, expect, it } from 'vitest';
import { type Bounds, compressToSize } from './compressToSize';

const TARGET = 100;

/**
 * Compresses a picture. Pass 1 produces a file of `resultSizes[0]` bytes, and so on. The last size repeats.
 */
async function compress(fileSize: number, resultSizes: readonly number[]) {
  const passes: string[] = [];
  const encode = async (quality: number, { width, height }: Bounds) => {
    const size = resultSizes[passes.length] ?? resultSizes.at(-1)!;
    passes.push(`quality ${quality}, ${width} x ${height}`);
    return new Blob(['x'.repeat(size)]);
  };
  // These bounds differ from the default 1920 x 1080, so the records reveal the first pass for
  // small pictures, which ignores them.
  const { size } = await compressToSize(fileSize, TARGET, encode, { width: 1500, height: 1000 });
  return { size, passes };
}

describe('compressToSize', () => {
  it('encodes a small picture only once if the result meets the size limit', async () => {
    // Exactly 100 bytes pass here, but the later passes must stay below the target.
    expect(await compress(60, [100])).toEqual({ size: 100, passes: ['quality 90, 1920 x 1080'] });
  });

  it('encodes a small picture again if encoding has enlarged the file beyond the size limit', async () => {
    expect(await compress(60, [120, 99])).toEqual({
      size: 99,
      passes: ['quality 90, 1920 x 1080', 'quality 90, 1500 x 1000'],
    });
  });

  it('lowers the quality of a large picture until the result is small enough', async () => {
    const { size, passes } = await compress(500, [300, 200, 100, 99]);
    expect(size).toBe(99);
    expect(passes.at(-1)).toBe('quality 60, 1500 x 1000');
  });

  it('scales a picture down if even the lowest quality exceeds the size limit', async () => {
    const { passes } = await compress(500, [400]);
    // Qualities 90 to 0 take ten passes, so index 10 is the first with 90% of the bounds.
    // Qualities 70 to 0 take eight more, up to index 17.
    expect(passes.slice(9, 11)).toEqual(['quality 0, 1500 x 1000', 'quality 70, 1350 x 900']);
    expect(passes.slice(17, 19)).toEqual(['quality 0, 1350 x 900', 'quality 70, 1215 x 810']);
  });

  it('gives up after 20 attempts and returns the last result', async () => {
    const { size, passes } = await compress(500, [400]);
    expect(size).toBe(400);
    // A file of 500 bytes skips the extra first pass, which doesn't count towards the 20.
    expect(passes).toHaveLength(20);
  });
});
