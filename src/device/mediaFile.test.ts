import { readFileSync } from 'node:fs';
import { expect, it } from 'vitest';
import { mediaAddress } from './mediaFile';

const svg = '<svg xmlns="http://www.w3.org/2000/svg"><script>steal()</script></svg>';

it.each([
  ['a drawing with code', svg, 'image/svg+xml'],
  ['a drawing that calls itself a photograph', svg, 'image/jpeg'],
  ['a page', '<!doctype html><script>steal()</script>', 'image/png'],
  ['a script', 'steal()', 'video/mp4'],
  ['nothing', '', 'image/png'],
])('makes no address for %s', async (_, text, type) => {
  await expect(mediaAddress(new Blob([text], { type }))).rejects.toThrow('Neither picture');
});

it('goes by the bytes, not by the claimed type', async () => {
  const picture = new Blob([readFileSync('assets/app_icon.png')], { type: 'text/html' });
  const { address, type } = await mediaAddress(picture);
  expect([type, (await (await fetch(address)).blob()).type]).toEqual(['image/png', 'image/png']);
});
