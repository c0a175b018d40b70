/*
 * Checks that `createMediaUrl` judges a file by its first bytes: content without a known signature
 * is rejected whatever type it declares, and a PNG gets its real type.
 */
import { readFileSync } from 'node:fs';
import { expect, it } from 'vitest';
import { createMediaUrl } from './mediaFile';

const svg = '<svg xmlns="http://www.w3.org/2000/svg"><script>steal()</script></svg>';

it.each([
  ['an SVG with a script', svg, 'image/svg+xml'],
  ['an SVG that is declared as a JPEG', svg, 'image/jpeg'],
  ['an HTML page that is declared as a PNG', '<!doctype html><script>steal()</script>', 'image/png'],
  ['a script that is declared as a video', 'steal()', 'video/mp4'],
  ['an empty file', '', 'image/png'],
])('createMediaUrl rejects %s', async (_, text, type) => {
  await expect(createMediaUrl(new Blob([text], { type }))).rejects.toThrow('Not a picture');
});

it('createMediaUrl detects the file type from the content, not from the declared type', async () => {
  const picture = new Blob([readFileSync('assets/app_icon.png')], { type: 'text/html' });
  const { url, type } = await createMediaUrl(picture);
  const response = await fetch(url);
  expect(type).toBe('image/png');
  // The URL points to a slice of the blob that carries the detected type, so the declared
  // `text/html` doesn't reach the response.
  expect(response.headers.get('content-type')).toBe('image/png');
});
