import sharp from 'sharp';
import { expect, it } from 'vitest';
import { drawTile } from './drawTile';

/** The colour of the map at a position without streets and names. */
async function colourAt(lat: number, lng: number): Promise<string> {
  const z = 5;
  const x = ((lng + 180) / 360) * 2 ** z;
  const y = ((1 - Math.asinh(Math.tan((lat * Math.PI) / 180)) / Math.PI) / 2) * 2 ** z;
  const [column, row] = [Math.floor(x), Math.floor(y)];
  const svg = drawTile({ style: 'light', z, x: column, y: row, language: 'zh', pixelRatio: 1 });
  const spot = {
    left: Math.floor((x - column) * 256),
    top: Math.floor((y - row) * 256),
    width: 1,
    height: 1,
  };
  const pixel = await sharp(Buffer.from(svg)).removeAlpha().extract(spot).raw().toBuffer();
  return `#${pixel.toString('hex')}`;
}

it('land that crosses the date line doesn’t spread along its latitude', async () => {
  const [land, sea] = ['#eaeff6', '#b7d9f7'];
  const spots = {
    lapland: [67.4, 26.6],
    chukotka: [66.6, -174],
    fiji: [-16.6, 179.3],
    norwegianSea: [67.5, 2],
  };
  const colours = await Promise.all(Object.values(spots).map(([lat, lng]) => colourAt(lat!, lng!)));
  expect(colours).toEqual([land, land, land, sea]);
});

it('a city has names in its outskirts too, because markers hide its centre', () => {
  const outskirts = drawTile({ style: 'light', z: 10, x: 856, y: 419, language: 'en', pixelRatio: 1 });
  const quarterName = '#56647d';
  expect(outskirts).toContain(quarterName);
});
