import type { MapCamera } from './MapCamera';
import { type LoadTile, TileLayer } from './TileLayer';

/** A new theme or language appears after this time, even if some of its tiles are still loading. */
const APPEAR_TIMEOUT_MS = 1000;
const FADE_IN_MS = 200;

/** The map's tiles. After a change of theme or language, the old tiles stay until the new ones are loaded. */
export class TileLayers {
  /** From bottom to top. */
  private layers: TileLayer[] = [];

  constructor(
    private readonly camera: MapCamera,
    private readonly onComplete: () => void,
  ) {}

  /** Adds a layer to the container, unless the top layer uses the same loader. */
  show(loadTile: LoadTile, container: HTMLElement): void {
    const top = this.layers.at(-1);
    if (top?.load === loadTile) {
      top.fill();
      return;
    }
    const element = container.appendChild(document.createElement('div'));
    const isFirst = this.layers.length === 0;
    const delay = isFirst ? 0 : APPEAR_TIMEOUT_MS;
    const duration = isFirst ? 0 : FADE_IN_MS;
    const entrance = element.animate({ opacity: [0, 1] }, { delay, duration, fill: 'backwards' });
    const layer: TileLayer = new TileLayer(element, this.camera, loadTile, async () => {
      // All tiles have loaded, so skip the rest of the delay.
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
