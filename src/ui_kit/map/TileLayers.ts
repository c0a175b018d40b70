import type { MapCamera } from './MapCamera';
import { type LoadTile, TileLayer } from './TileLayer';

/** In ms: so long the tiles of another theme may take to appear all at once. */
const TIMEOUT = 1000;

/** What lies beneath the markers. In another theme the old tiles stay until the new ones are all there. */
export class TileLayers {
  private layers: TileLayer[] = [];

  constructor(
    private readonly camera: MapCamera,
    private readonly onComplete: () => void,
  ) {}

  show(loadTile: LoadTile, ground: HTMLElement): void {
    const last = this.layers.at(-1);
    if (last?.load === loadTile) {
      last.fill();
      return;
    }
    const element = ground.appendChild(document.createElement('div'));
    const delay = this.layers.length > 0 ? TIMEOUT : 0;
    const entrance = element.animate({ opacity: [0, 1] }, { delay, duration: delay / 5, fill: 'backwards' });
    const layer: TileLayer = new TileLayer(element, this.camera, loadTile, async () => {
      if (Number(entrance.currentTime) < delay) entrance.currentTime = delay;
      await entrance.finished;
      if (layer !== this.layers.at(-1)) return;
      for (const other of this.layers) if (other !== layer) other.remove();
      this.layers = [layer];
      this.onComplete();
    });
    this.layers.push(layer);
  }

  draw(): void {
    for (const layer of this.layers) layer.draw();
  }
}
