/*
 * Renders a tile map with 200 picture markers around one point, which map.bench.ts drags and
 * pinches. The pictures are drawn on a canvas at startup, so they need no image files.
 */
import { createRoot } from 'react-dom/client';
import { MapCamera } from '@/ui_kit/map/MapCamera';
import { mapTiles } from '@/ui_kit/map/mapTiles';
import { MapMarker, TileMap } from '@/ui_kit/map/TileMap';

const MARKERS = 200;
const middle = { latitude: 31.2304, longitude: 121.4737 };

const camera = new MapCamera(middle, 13);
/**
 * The hues go from 0 to 342 in steps of 18. Markers 0, 20, 40 and so on share a face.
 */
const faces = Array.from({ length: 20 }, (_, hue) => drawFace(hue * 18));
/**
 * Places the markers on a spiral. The square root keeps them evenly dense instead of crowding the
 * middle: marker 50 has a factor of √(50 / 200) = 0.5, half of the largest distance.
 */
const markers = Array.from({ length: MARKERS }, (_, number) => ({
  latitude: middle.latitude + 0.08 * Math.sin(number * 2.4) * Math.sqrt(number / MARKERS),
  longitude: middle.longitude + 0.05 * Math.cos(number * 2.4) * Math.sqrt(number / MARKERS),
  face: faces[number % faces.length],
}));

createRoot(document.getElementById('root')!).render(
  <TileMap
    camera={camera}
    loadTile={mapTiles(false, 'zh')}
    onComplete={() => {
      // map.bench.ts waits for this attribute before it slows the CPU and starts its gestures.
      document.body.dataset.complete = 'true';
    }}
  >
    {markers.map(({ face, ...position }) => (
      <MapMarker key={`${position.latitude}`} {...position}>
        <div className="marker" data-testid="marker">
          <img src={face} alt="" />
        </div>
      </MapMarker>
    ))}
  </TileMap>,
);

function drawFace(hue: number): string {
  const canvas = document.createElement('canvas');
  canvas.width = canvas.height = 150;
  const pen = canvas.getContext('2d')!;
  for (let y = 0; y < 150; y += 5) {
    for (let x = 0; x < 150; x += 5) {
      pen.fillStyle = `hsl(${hue + (x * y) / 300} 60% ${40 + ((x + y) % 40)}%)`;
      pen.fillRect(x, y, 5, 5);
    }
  }
  return canvas.toDataURL('image/jpeg');
}
