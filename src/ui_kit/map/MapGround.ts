import type { MapCamera } from './MapCamera';
import { type LoadTile, TileLayer } from './TileLayer';

/** What lies beneath the markers. In another theme the old tiles stay until the new ones are all there. */
export class MapGround {
  private layers: TileLayer[] = [];

  constructor(
    private readonly camera: MapCamera,
    private readonly onComplete: () => void,
  ) {}

  show(loadTile: LoadTile, ground: HTMLElement): void {
    if (this.layers.at(-1)?.load === loadTile) return;
    const element = ground.appendChild(document.createElement('div'));
    const layer: TileLayer = new TileLayer(element, this.camera, loadTile, () => {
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
