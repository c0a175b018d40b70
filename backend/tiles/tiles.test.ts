/*
 * Loads map tiles over HTTP from one test backend that all the tests share, then checks their
 * pixels, sizes or exact bytes. The loader ignores the response status, so a failed request only
 * shows up when its body can't be decoded or doesn't match.
 */
import sharp from 'sharp';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { TestBackend } from '../testBackend';
import { drawInWorker } from './drawInWorker';

let server: TestBackend;
beforeAll(async () => {
  server = await TestBackend.start();
});
afterAll(() => server.end());

describe('a map tile', () => {
  /** The first tile starts the process that draws tiles, which takes a few seconds on a slow machine. */
  const timeout = 30_000;
  const LIGHT = 'qianlan-style';
  const DARK = 'shenlan-style';

  async function loadTile(style: string, place: string, language = 'zh-CN'): Promise<Buffer> {
    const url = `${server.web}/tiles/styles/${style}/${place}.jpg`;
    const response = await fetch(url, { headers: { 'accept-language': language } });
    return Buffer.from(await response.arrayBuffer());
  }

  test('continues the streets of the tile next to it', { timeout }, async () => {
    const readColumn = async (tile: Buffer, left: number) =>
      sharp(tile).extract({ left, top: 0, width: 1, height: 256 }).greyscale().raw().toBuffer();
    const rightEdge = await readColumn(await loadTile(LIGHT, '14/13720/6694'), 255);
    const leftEdge = await readColumn(await loadTile(LIGHT, '14/13721/6694'), 0);
    // Filtering a buffer gives a buffer, so its length is the number of rows that differ. The two
    // columns are neighbors, not copies, and JPEG is lossy, so up to 11 of the 256 rows may differ
    // by more than 24 gray levels.
    const differentPixels = rightEdge.filter((value, row) => Math.abs(value - leftEdge[row]!) > 24);
    expect(differentPixels.length).toBeLessThan(12);
    // Both edges would also match if there were no streets.
    expect(new Set(rightEdge).size).toBeGreaterThan(5);
  });

  test('has twice as many pixels for high-resolution screens', { timeout }, async () => {
    expect(await sharp(await loadTile(DARK, '14/13719/6693')).metadata()).toMatchObject({ width: 256 });
    expect(await sharp(await loadTile(DARK, '14/13719/6693@2x')).metadata()).toMatchObject({ width: 512 });
  });

  test.each([
    { header: 'zh-CN', language: 'zh' as const },
    { header: 'en', language: 'en' as const },
  ])(
    'has names in the language that the request’s header asks for: $header',
    { timeout },
    async ({ header, language }) => {
      const loaded = await loadTile(DARK, '14/13719/6693', header);
      const tile = { style: 'dark' as const, z: 14, x: 13719, y: 6693, pixelRatio: 1 as const };
      // Comparing bytes works only while drawing the same tile twice gives identical output.
      const expected = await drawInWorker({ ...tile, language });
      expect(loaded.equals(expected)).toBe(true);
    },
  );

  test('can be loaded at the highest zoom level', { timeout }, async () => {
    // Six levels deeper, each number is multiplied by 64: 13719 * 64 + 32 = 878048, which is in
    // the middle of the tile used above.
    expect(await sharp(await loadTile(DARK, '20/878048/428384')).metadata()).toMatchObject({ width: 256 });
  });
});
