import { reaction } from 'mobx';
import type { Disposer, PageController } from '@/app/navigation/Layer';
import type { Position } from '@/device/positioning';
import { MapCamera, type View } from '@/ui_kit/map/MapCamera';
import { toWorld } from '@/ui_kit/map/mercator';

const PLACE_ZOOM = 15;
const EDGE_MARGIN_PX = 50;
/** About 50 m. If the user is closer to the place, the map doesn't zoom in further. */
const MIN_DISTANCE_DEGREES = 0.0005;

/** The part of the `LocationService` that the controller uses. */
interface UserLocation {
  readonly position?: Position;
  checkPermission(options: { mayAsk: false }): Promise<boolean>;
  locate(): unknown;
}

/** Shows a place and the user's own position, and keeps both in view while the user travels. */
export class MapViewerController implements PageController {
  readonly camera: MapCamera;
  private hasUserMovedMap = false;

  constructor(
    readonly place: Position,
    private readonly location: UserLocation,
  ) {
    this.camera = new MapCamera(place, PLACE_ZOOM, { wrapsAround: true });
  }

  get userPosition(): Position | undefined {
    return this.location.position;
  }

  ready(): Disposer[] {
    this.camera.jumpTo(this.viewOfBoth);
    void this.locateUser();
    return [
      this.camera.subscribe((cause) => {
        if (cause === 'gesture') this.hasUserMovedMap = true;
      }),
      reaction(
        () => this.userPosition,
        () => {
          if (!this.hasUserMovedMap) this.showBoth();
        },
      ),
    ];
  }

  reset(): void {
    this.hasUserMovedMap = false;
    this.showBoth();
    void this.locateUser();
  }

  private showBoth(): void {
    void this.camera.flyTo(this.viewOfBoth);
  }

  private async locateUser(): Promise<void> {
    if (await this.location.checkPermission({ mayAsk: false })) await this.location.locate();
  }

  private get viewOfBoth(): View {
    const { place, userPosition, camera } = this;
    if (!userPosition || isClose(userPosition, place)) return { center: toWorld(place), zoom: PLACE_ZOOM };
    return camera.viewThatFits([place, userPosition], EDGE_MARGIN_PX);
  }
}

const isClose = (one: Position, other: Position) =>
  Math.abs(one.latitude - other.latitude) < MIN_DISTANCE_DEGREES &&
  Math.abs(one.longitude - other.longitude) < MIN_DISTANCE_DEGREES;
