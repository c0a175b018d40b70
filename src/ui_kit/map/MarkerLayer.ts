import { type MapCamera, roundToDevicePixels } from './MapCamera';
import { nearestCopy, type WorldPoint } from './mercator';

/** Markers this close to the view are shown as well, so that they don't appear late when the map moves. */
const VISIBLE_MARGIN_PX = 100;
/** Browsers position elements inaccurately if their transform is larger than this. */
const MAX_OFFSET_PX = 100_000;
const FADE_OUT_MS = 200;

interface Marker extends WorldPoint {
  element: HTMLElement;
  isVisible: boolean;
}

/**
 * Positions markers relative to an anchor, so that moving the map only has to move the element that
 * contains them. When the zoom changes or the anchor is too far away, all markers are positioned again.
 *
 * If the map repeats beyond the date line, each marker is shown in
 * the copy of the world that is closest to the middle of the view.
 */
export class MarkerLayer {
  private readonly markers = new Set<Marker>();
  private anchor: WorldPoint;
  /** The camera's `worldSize` when the markers were placed. */
  private worldSize: number;

  constructor(private readonly camera: MapCamera) {
    this.anchor = camera.center;
    this.worldSize = camera.worldSize;
  }

  /** Returns a function that removes the marker. */
  add(element: HTMLElement, { x, y }: WorldPoint): () => void {
    const marker = { element, x, y, isVisible: true };
    // When a marker moves, the same element is added again. It may have been hidden at its last position.
    element.style.visibility = '';
    this.markers.add(marker);
    this.place(marker);
    return () => this.fadeOut(marker);
  }

  /** React removes the marker's element immediately, so a copy of it fades out in its place. */
  private fadeOut(marker: Marker): void {
    const copy = marker.element.cloneNode(true) as HTMLElement;
    for (const element of copy.querySelectorAll('[data-testid]')) element.removeAttribute('data-testid');
    copy.inert = true;
    marker.element.after(copy);
    marker.element = copy;
    copy.animate({ opacity: 0 }, FADE_OUT_MS).onfinish = () => {
      copy.remove();
      this.markers.delete(marker);
    };
  }

  /** Moves the element that contains all markers, so that the markers match the camera's current view. */
  draw(layer: HTMLElement): void {
    const { center, worldSize } = this.camera;
    const anchorDistance = Math.hypot(center.x - this.anchor.x, center.y - this.anchor.y) * worldSize;
    const mustPlaceAll = anchorDistance > MAX_OFFSET_PX || worldSize !== this.worldSize;
    if (mustPlaceAll) {
      this.anchor = center;
      this.worldSize = worldSize;
    }
    for (const marker of this.markers) {
      const isVisible = this.isNearView(marker);
      // Changing `display` instead would restart the marker's entrance animation.
      if (isVisible !== marker.isVisible) marker.element.style.visibility = isVisible ? '' : 'hidden';
      if (isVisible && (mustPlaceAll || !marker.isVisible)) this.place(marker);
      marker.isVisible = isVisible;
    }
    const { x, y } = this.camera.toScreen(this.anchor);
    layer.style.transform = `translate(${x}px, ${y}px)`;
  }

  private isNearView(marker: Marker): boolean {
    const { center, worldSize, width, height } = this.camera;
    const distanceX = Math.abs(nearestCopy(marker.x, center.x) - center.x) * worldSize;
    const distanceY = Math.abs(marker.y - center.y) * worldSize;
    return distanceX < width / 2 + VISIBLE_MARGIN_PX && distanceY < height / 2 + VISIBLE_MARGIN_PX;
  }

  private place({ element, x, y }: Marker): void {
    const left = roundToDevicePixels((nearestCopy(x, this.camera.center.x) - this.anchor.x) * this.worldSize);
    const top = roundToDevicePixels((y - this.anchor.y) * this.worldSize);
    element.style.transform = `translate(${left}px, ${top}px)`;
  }
}
