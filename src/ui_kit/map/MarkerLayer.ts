import { type MapCamera, roundToDevicePixels } from './MapCamera';
import { nearestCopy, type WorldPoint } from './mercator';

/** Markers so many pixels outside the view still show, so that none comes late. */
const MARGIN = 100;
/** Browsers place things so far away inexactly. */
const REACH = 100_000;

const FADE = 200;

interface Marker extends WorldPoint {
  element: HTMLElement;
  isNear: boolean;
}

/**
 * Places the elements of markers. A drag moves the one element around them all; only a change of zoom touches each
 * marker in view, and it sets nothing but a transform.
 */
export class MarkerLayer {
  private readonly markers = new Set<Marker>();
  /** The map's centre and size when the markers were last placed. */
  private anchor: WorldPoint;
  private worldSize: number;

  constructor(private readonly camera: MapCamera) {
    this.anchor = camera.centre;
    this.worldSize = camera.worldSize;
  }

  add(element: HTMLElement, { x, y }: WorldPoint): () => void {
    const marker = { element, x, y, isNear: true };
    this.markers.add(marker);
    this.place(marker);
    return () => this.fade(marker);
  }

  /** What goes isn't gone at once: a copy fades in its place. */
  private fade(marker: Marker): void {
    const copy = marker.element.cloneNode(true) as HTMLElement;
    for (const part of copy.querySelectorAll('[data-testid]')) part.removeAttribute('data-testid');
    copy.inert = true;
    marker.element.after(copy);
    marker.element = copy;
    copy.animate({ opacity: 0 }, FADE).onfinish = () => {
      copy.remove();
      this.markers.delete(marker);
    };
  }

  draw(layer: HTMLElement): void {
    const { centre, worldSize, width, height } = this.camera;
    const isFar = Math.abs(centre.x - this.anchor.x) * worldSize > REACH;
    const zooms = isFar || worldSize !== this.worldSize;
    if (zooms) Object.assign(this, { anchor: centre, worldSize });
    const across = (width / 2 + MARGIN) / worldSize;
    const down = (height / 2 + MARGIN) / worldSize;
    for (const marker of this.markers) {
      const isNear =
        Math.abs(nearestCopy(marker.x, centre.x) - centre.x) < across && Math.abs(marker.y - centre.y) < down;
      // Not `display`, which would play the marker's entrance again.
      if (isNear !== marker.isNear) marker.element.style.visibility = isNear ? '' : 'hidden';
      if (isNear && (zooms || !marker.isNear)) this.place(marker);
      marker.isNear = isNear;
    }
    const { x, y } = this.camera.toScreen(this.anchor);
    layer.style.transform = `translate(${x}px, ${y}px)`;
  }

  private place({ element, x, y }: Marker): void {
    const left = roundToDevicePixels((nearestCopy(x, this.camera.centre.x) - this.anchor.x) * this.worldSize);
    const top = roundToDevicePixels((y - this.anchor.y) * this.worldSize);
    element.style.transform = `translate(${left}px, ${top}px)`;
  }
}
