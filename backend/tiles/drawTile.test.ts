/*
 * Renders whole tiles with the real drawTile and checks them in two ways. Colors are read from one
 * pixel of the rasterized SVG, while names are found by searching the SVG text for glyph paths or
 * a fill color. Nothing is mocked, so the results also depend on the coastlines and the table of
 * cities.
 */
import sharp from 'sharp';
import { describe, expect, it } from 'vitest';
import { drawLabel } from './drawLabel';
import { drawTile } from './drawTile';

/** The color of the map at a position, at a zoom level without streets and names. */
async function colorAt({ lat, lng }: { lat: number; lng: number }): Promise<string> {
  // Zoom level 5 has 32 tiles in each direction. Fiji's longitude of 179.3 gives x = 31.94, which
  // is column 240 of tile 31.
  const z = 5;
  const x = ((lng + 180) / 360) * 2 ** z;
  const y = ((1 - Math.asinh(Math.tan((lat * Math.PI) / 180)) / Math.PI) / 2) * 2 ** z;
  const tileX = Math.floor(x);
  const tileY = Math.floor(y);
  const svg = drawTile({ style: 'light', z, x: tileX, y: tileY, language: 'zh', pixelRatio: 1 });
  // Without alpha, the pixel has three bytes, so its hex form has six digits like the expected
  // colors.
  const pixel = await sharp(Buffer.from(svg))
    .removeAlpha()
    .extract({
      left: Math.floor((x - tileX) * 256),
      top: Math.floor((y - tileY) * 256),
      width: 1,
      height: 1,
    })
    .raw()
    .toBuffer();
  return `#${pixel.toString('hex')}`;
}

/** The SVG paths of the letters, as they appear in a tile. */
function lettersOf(text: string): string {
  // Position and size affect only the transform of the outer group, so the paths inside the red
  // group are the same in a tile.
  const label = drawLabel({ text, x: 0, y: 0, size: 1, color: 'red' }, 'white');
  return label.match(/<g fill="red">(.+?)<\/g>/)![1]!;
}

describe('drawTile', () => {
  const LAND = '#eaeff6';
  const SEA = '#b7d9f7';

  // An outline that jumps from 180 to -180 degrees would cover the whole latitude with land.
  it.each([
    ['Lapland', { position: { lat: 67.4, lng: 26.6 }, color: LAND }],
    ['Chukotka (beyond the date line)', { position: { lat: 66.6, lng: -174 }, color: LAND }],
    ['Fiji (at the date line)', { position: { lat: -16.6, lng: 179.3 }, color: LAND }],
    ['the sea at the latitude of Chukotka', { position: { lat: 67.5, lng: 2 }, color: SEA }],
  ])('draws %s in the right color', async (_, { position, color }) => {
    expect(await colorAt(position)).toBe(color);
  });

  it.each([
    { language: 'zh' as const, shown: '上海', absent: 'Shanghai' },
    { language: 'en' as const, shown: 'Shanghai', absent: '上海' },
  ])(
    'writes the name of a city as $shown if the map’s language is $language',
    ({ language, shown, absent }) => {
      const svg = drawTile({ style: 'light', z: 6, x: 53, y: 26, language, pixelRatio: 1 });
      expect(svg).toContain(lettersOf(shown));
      expect(svg).not.toContain(lettersOf(absent));
    },
  );

  it('labels the neighborhoods on the outskirts of a city', () => {
    // City names have a different color, so this one can only come from a quarter's label.
    const outskirts = drawTile({ style: 'light', z: 10, x: 856, y: 419, language: 'en', pixelRatio: 1 });
    const colorOfQuarterNames = '#56647d';
    expect(outskirts).toContain(colorOfQuarterNames);
  });
});
