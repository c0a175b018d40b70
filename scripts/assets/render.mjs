// npm run assets: writes the icons of icons.txt and the VIP badges into assets/, and renders the drawings of
// pictures/ as bitmaps, because browsers take too long to draw their gradients and blurs. All other pictures
// in assets/ are originals.
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import sharp from 'sharp';
import { badges } from './badges.mjs';
import { glyph } from './glyph.mjs';

const here = (path) => new URL(path, import.meta.url);
const assets = here('../../assets/');

const colors = {
  text: '#141519', // the app's code replaces it with the theme's colors
  both: '#7F848E', // readable in both themes
  dark: '#505259',
  light: '#B1B1B3',
  hint: '#9C9EA4', // arrows and marks beside a text
  menu: '#E4E4E6',
  white: '#FFFFFF',
  blue: '#2681FF',
  red: '#FD3153',
  violet: '#7B68FE',
  spark: '#8B6BFF',
  green: '#18B590',
  perk: ['#1D4F9E', '#A6D0FF'], // two tones: lines, then areas
  perkDark: ['#FFFFFF', '#4A9BF5'],
};

const backgrounds = {
  /** A dark disc, for icons on photographs. */
  disc: (icon, width) =>
    `<circle cx="${width / 2}" cy="${width / 2}" r="16" fill="#000" fill-opacity=".32"/>${icon}`,
  /** A soft shadow, for icons on pictures and videos. */
  lift: (icon) =>
    `<filter id="s" x="-30%" y="-30%" width="160%" height="160%"><feDropShadow dx="0" dy=".8" stdDeviation="1.1" flood-opacity=".38"/></filter><g filter="url(#s)">${icon}</g>`,
};

/**
 * Draws the icon of one line in icons.txt. Its columns are name, box, glyph, glyph size, color and
 * background.
 */
function icon(row) {
  const [name, box, shape, size, color, background] = row.split(/\s+/);
  const [width, height = width] = box.split('x').map(Number);
  const shown = glyph(shape, Number(size), width / 2, height / 2, colors[color]);
  return { name, width, height, drawing: background ? backgrounds[background](shown, width) : shown };
}

const icons = readFileSync(here('icons.txt'), 'utf8').trim().split('\n').map(icon);
for (const { name, width, height, drawing } of [...icons, ...badges()]) {
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 ${width} ${height}">${drawing}</svg>\n`;
  writeFileSync(new URL(`${name}.svg`, assets), svg);
}

/** Renders three pixels per CSS pixel, the highest resolution of phone screens. */
const DENSITY = 72 * 3;
for (const file of readdirSync(here('pictures'))) {
  const picture = sharp(readFileSync(here(`pictures/${file}`)), { density: DENSITY });
  const rendered = await picture.webp({ quality: 78 }).toBuffer();
  writeFileSync(new URL(`source/${file.replace('.svg', '.webp')}`, assets), rendered);
}
