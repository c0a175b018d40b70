/*
 * Builds SVG fragments for 30 badges, three per level, where the empty string stands for a badge
 * without a level. Letter outlines become positioned paths, which are either painted onto a plate
 * or used as black holes in a mask, so that the background shows through them.
 */
import { readFileSync } from 'node:fs';
import { glyph } from './glyph.mjs';

/** Letter outlines of the font Inter in bold italic, with 1000 units per em. */
const letters = JSON.parse(readFileSync(new URL('badgeLetters.json', import.meta.url), 'utf8'));

const SPACING = -0.12;
const TICK =
  '<path d="M88 130l28 28 54-56" fill="none" stroke="#000" stroke-width="24" stroke-linecap="round" stroke-linejoin="round"/>';
const WARM =
  '<linearGradient id="g" x2="1" y2=".6"><stop stop-color="#FA3E4F"/><stop offset=".62" stop-color="#FF7A45"/><stop offset="1" stop-color="#FFC24B"/></linearGradient>';

/**
 * Badges with "VIP" and the member's level: in warm colors, in white for photographs, and in white with the
 * verification seal.
 */
export function badges() {
  return ['', 1, 2, 3, 4, 5, 6, 7, 8, 9].flatMap((level) => {
    const end = level && `_${level}`;
    return [
      badge(`vip_icon${end}`, 22, WARM + plate('url(#g)') + text(level, 11, '#fff')),
      badge(`vip_white${end}`, 22, cut(text(level, 11), plate('#fff'))),
      badge(`vip_verify_white${end}`, 36, verified(level)),
    ];
  });
}

const badge = (name, width, drawing) => ({ name: `images/${name}`, width, height: 14, drawing });

const plate = (fill) => `<rect y=".333" width="22" height="13.333" rx="4.3" fill="${fill}"/>`;

/**
 * The seal is used three times: black with a stroke to cut a gap into the plate, white as the
 * visible shape, and as the transform that places the tick on the same 256-unit grid. The stroke
 * of 30 units reaches about 0.9 beyond the seal (15 × 15.2 / 256).
 */
function verified(level) {
  const seal = glyph('seal-fill', 15.2, 28.9, 7, '#fff');
  const around = seal.replace('#fff"', '#000" stroke="#000" stroke-width="30"');
  const tick = seal.replace(/<path.*\/>/, TICK);
  const body =
    '<path d="M4.3.333h20.2v13.334H4.3A4.3 4.3 0 0 1 0 9.367V4.633A4.3 4.3 0 0 1 4.3.333z" fill="#fff"/>';
  return cut(text(level, 11.2) + around, body) + cut(tick, seal, 's');
}

/**
 * White areas of the mask stay visible and black ones vanish. Two masks in one drawing need
 * different ids.
 */
const cut = (holes, shape, id = 'm') =>
  `<mask id="${id}" maskUnits="userSpaceOnUse" x="0" y="0" width="36" height="14"><path d="M0 0h36v14H0z" fill="#fff"/>${holes}</mask><g mask="url(#${id})">${shape}</g>`;

function text(level, middle, fill = '#000') {
  const [size, baseline] = level ? [7.4, 9.7] : [8.2, 9.95];
  const scale = size / 1000;
  const word = [...`VIP${level}`].map((letter) => letters[letter]);
  // Starting at -SPACING leaves out the gap after the last letter: "VIP3" gets three gaps, -0.36
  // in total.
  const width = word.reduce((sum, letter) => sum + letter.width * scale + SPACING, -SPACING);
  let x = middle - 0.2 - width / 2;
  const shapes = word.map((letter) => {
    const shape = `<path transform="translate(${(x / scale).toFixed()})" d="${letter.shape}"/>`;
    x += letter.width * scale + SPACING;
    return shape;
  });
  return `<g fill="${fill}" transform="translate(0 ${baseline}) scale(${scale})">${shapes.join('')}</g>`;
}
