/*
 * Checks how `MarkerLayer` moves its anchor and hides or shows markers, using a real camera and
 * elements that have nothing but a `style`.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { MapCamera } from './MapCamera';
import { MarkerLayer } from './MarkerLayer';
import { toWorld } from './mercator';

beforeEach(() => {
  vi.stubGlobal('devicePixelRatio', 1);
  return () => vi.unstubAllGlobals();
});

const createElement = () => ({ style: {} }) as HTMLElement;

// The zoom stays at 15, so only the distance to the anchor can trigger the new placement. The
// first case tests it vertically, the second horizontally: 90 degrees are a quarter of the world,
// or 8192 tiles.
it.each([
  ['north', { latitude: 60, longitude: 0 }],
  ['west', { latitude: 0, longitude: -90 }],
])('markers get small offsets again after the map jumps to them from far %s', (_, start) => {
  const camera = new MapCamera(start, 15);
  camera.resize(400, 800);
  const layer = new MarkerLayer(camera);
  const marker = createElement();
  const container = createElement();
  const position = toWorld({ latitude: 0, longitude: 0 });
  layer.add(marker, position);
  camera.jumpTo({ center: position, zoom: 15 });
  layer.draw(container);
  // Browsers position elements inaccurately if their transform is large.
  expect(marker.style.transform).toBe('translate(0px, 0px)');
  // The anchor is now the camera's center, which lies in the middle of the 400 by 800 view.
  expect(container.style.transform).toBe('translate(200px, 400px)');
});

it('a marker outside the view becomes visible when it moves into the view', () => {
  const camera = new MapCamera({ latitude: 0, longitude: 0 }, 15);
  camera.resize(400, 800);
  const layer = new MarkerLayer(camera);
  const marker = createElement();
  layer.add(marker, toWorld({ latitude: 10, longitude: 0 }));
  layer.draw(createElement());
  expect(marker.style.visibility).toBe('hidden');
  // `add` clears the visibility itself, so no further `draw` is needed.
  layer.add(marker, toWorld({ latitude: 0, longitude: 0 }));
  expect(marker.style.visibility).toBe('');
});
