import type { PageController } from '@/app/navigation/Layer';
import type { Position } from '@/device/positioning';
import { MapCamera, type View } from '@/ui_kit/map/MapCamera';
import { toWorld } from '@/ui_kit/map/mercator';

const ZOOM = 15;
/** So much room stays between the two and the edges, in pixels. */
const ROOM = 50;
/** In degrees: two positions nearer than this are one place. */
const SAME = 0.0005;

/** A map of one place and, where it is known, of oneself. */
export class MapViewerController implements PageController {
  readonly camera: MapCamera;

  constructor(
    readonly place: Position,
    readonly me: Position | undefined,
  ) {
    this.camera = new MapCamera(place, ZOOM, { turns: true });
  }

  ready(): void {
    this.camera.jumpTo(this.bothInView);
  }

  reset(): void {
    void this.camera.flyTo(this.bothInView);
  }

  private get bothInView(): View {
    const { place, me, camera } = this;
    const isThere =
      !me ||
      (Math.abs(me.latitude - place.latitude) < SAME && Math.abs(me.longitude - place.longitude) < SAME);
    return isThere ? { centre: toWorld(place), zoom: ZOOM } : camera.viewOf([place, me], ROOM);
  }
}
