import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { expect, it } from 'vitest';
import { assetUrl } from './assets';

const root = fileURLToPath(new URL('../../..', import.meta.url));

/**
 * Matches names like assets/images/common_left.svg in code, and addresses like /source/placehold_light.svg in CSS.
 */
const NAMES = /assets\/(?:images|source|svgs|chat)\/[\w./]+\.\w+/g;
const ADDRESSES = /url\("?(\/(?:images|source|svgs|chat)\/[\w./]+)/g;

it('every asset that the code or a style sheet mentions exists', () => {
  const files = readdirSync(`${root}/src`, { recursive: true, encoding: 'utf8' });
  const missing = files
    .filter((file) => /\.(tsx?|css|json)$/.test(file) && !file.includes('.test.'))
    .flatMap((file) => {
      const text = readFileSync(`${root}/src/${file}`, 'utf8');
      const named = (text.match(NAMES) ?? []).map(assetUrl);
      const addressed = [...text.matchAll(ADDRESSES)].map(([, address]) => address!);
      return [...named, ...addressed]
        .filter((address) => !existsSync(`${root}/assets${address}`))
        .map((address) => `${file}: ${address}`);
    });
  expect(missing).toEqual([]);
});
