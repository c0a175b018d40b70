/*
 * Scans the source tree for asset names and style sheet URLs, turns both into URL paths and checks
 * that each has a file under `assets`.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { expect, it } from 'vitest';
import { assetUrl } from './assets';

const root = fileURLToPath(new URL('../../..', import.meta.url));

/** Matches assets in code, such as assets/images/common_left.svg. */
const ASSET_NAME = /assets\/(?:images|source|svgs|chat)\/[\w./]+\.\w+/g;
/** Matches assets in style sheets, such as url("/source/placehold_light.svg"). */
const ASSET_URL_IN_CSS = /url\("?(\/(?:images|source|svgs|chat)\/[\w./]+)/g;

function findAssetUrls(file: string): string[] {
  const text = readFileSync(`${root}/src/${file}`, 'utf8');
  // `loadIconSources` isn't called here, so `assetUrl` returns paths such as
  // "/images/common_left.svg" and not data URLs. Names put together at run time, such as
  // `assets/source/${name}.svg`, don't match and stay unchecked.
  const urlsOfNames = (text.match(ASSET_NAME) ?? []).map(assetUrl);
  const urlsInCss = [...text.matchAll(ASSET_URL_IN_CSS)].map(([, url]) => url!);
  return [...urlsOfNames, ...urlsInCss];
}

it('every asset file that the code or a style sheet refers to exists', () => {
  const files = readdirSync(`${root}/src`, { recursive: true, encoding: 'utf8' }).filter(
    (file) => /\.(tsx?|css|json)$/.test(file) && !file.includes('.test.'),
  );
  const usages = files.flatMap((file) => findAssetUrls(file).map((url) => ({ file, url })));
  // Without this minimum, a pattern that matches nothing would let the test pass.
  expect(usages.length).toBeGreaterThan(100);
  expect(usages.filter(({ url }) => !existsSync(`${root}/assets${url}`))).toEqual([]);
});
