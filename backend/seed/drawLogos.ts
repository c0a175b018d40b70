/** Draws the missing logos for places.tsv. Run it with `npx tsx backend/seed/drawLogos.ts`. */
import { existsSync, mkdirSync, readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import sharp from 'sharp';
import { placeRows } from './places';

const folder = fileURLToPath(new URL('./logos/', import.meta.url));
const icons = new URL('../../node_modules/@phosphor-icons/core/assets/fill/', import.meta.url);

/** The colors of the gradient, from the upper left to the lower right, and the color of the icon. */
const colors = [
  ['#2b2d6b', '#14163c', '#ffd66b'],
  ['#2f7a64', '#164a3e', '#ffe2b8'],
  ['#8f7bff', '#5b45d6', '#ffffff'],
  ['#ffb38a', '#f2664f', '#fff4e0'],
  ['#37507a', '#1c2c4a', '#9fd0ff'],
  ['#f7c948', '#e89a1c', '#5a3200'],
  ['#f58fa8', '#d64a74', '#ffffff'],
  ['#4fb3c9', '#1d7590', '#ffffff'],
];

/**
 * A step of 3 through 8 colors gives 0, 3, 6, 1, 4, 7, 2, 5, so neighbors differ and all colors
 * are used before one repeats. With a number of colors divisible by 3, some would never appear.
 */
const logos = [
  ...placeRows.map(({ slug, icon }, index) => ({ slug, icon, color: colors[(index * 3) % colors.length]! })),
  { slug: 'health-check', icon: 'heartbeat', color: ['#3ecf9b', '#12a07a', '#ffffff'] },
];

mkdirSync(folder, { recursive: true });
for (const { slug, icon, color } of logos) {
  const file = `${folder}${slug}.jpg`;
  // An existing logo is kept even if its icon or color has changed. Delete the file to have it
  // drawn again.
  if (existsSync(file)) continue;
  const [from, to, front] = color;
  // The icon becomes a nested SVG, centered because 68 + 164 + 68 = 300. Its shapes are filled
  // with `currentColor`, so the `color` attribute tints them.
  const glyph = readFileSync(new URL(`${icon}-fill.svg`, icons), 'utf8').replace(
    '<svg ',
    `<svg x="68" y="68" width="164" height="164" color="${front}" `,
  );
  const logo = `<svg xmlns="http://www.w3.org/2000/svg" width="300" height="300">
    <linearGradient id="ground" x2="1" y2="1"><stop stop-color="${from}"/><stop offset="1" stop-color="${to}"/></linearGradient>
    <rect width="300" height="300" fill="url(#ground)"/>${glyph}</svg>`;
  await sharp(Buffer.from(logo)).jpeg({ quality: 88 }).toFile(file);
}
