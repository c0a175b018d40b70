import { reaction } from 'mobx';
import type { Disposer, PageController } from '@/app/navigation/Layer';
import type { Position } from '@/device/positioning';
import { MapCamera, type View } from '@/ui_kit/map/MapCamera';
import { toWorld } from '@/ui_kit/map/mercator';

const ZOOM = 15;
/** So much room stays between the two and the edges, in pixels. */
const ROOM = 50;
/** In degrees: two positions nearer than this are one place. */
const SAME = 0.0005;

/** Where the user is, as far as the phone knows. */
interface Whereabouts {
  readonly position?: Position;
  checkPermission(how: { mayAsk: false }): Promise<boolean>;
  locate(): unknown;
}

/** A map of one place and, where it is known, of oneself. */
export class MapViewerController implements PageController {
  readonly camera: MapCamera;
  /** The user looks at something else than the two. */
  private isMoved = false;

  constructor(
    readonly place: Position,
    private readonly given: Position | undefined,
    private readonly location: Whereabouts,
  ) {
    this.camera = new MapCamera(place, ZOOM, { wrapsAround: true });
  }

  /** Whoever is on his way there sees how far he has come. */
  get userPosition(): Position | undefined {
    return this.location.position ?? this.given;
  }

  ready(): Disposer[] {
    this.camera.jumpTo(this.bothInView);
    void this.findMe();
    return [
      this.camera.subscribe((by) => {
        if (by === 'gesture') this.isMoved = true;
      }),
      reaction(
        () => this.userPosition,
        () => this.isMoved || this.showBoth(),
      ),
    ];
  }

  reset(): void {
    this.isMoved = false;
    this.showBoth();
    void this.findMe();
  }

  private showBoth(): void {
    void this.camera.flyTo(this.bothInView);
  }

  private async findMe(): Promise<void> {
    if (await this.location.checkPermission({ mayAsk: false })) await this.location.locate();
  }

  private get bothInView(): View {
    const { place, userPosition: me, camera } = this;
    const isThere =
      !me ||
      (Math.abs(me.latitude - place.latitude) < SAME && Math.abs(me.longitude - place.longitude) < SAME);
    return isThere ? { centre: toWorld(place), zoom: ZOOM } : camera.viewThatFits([place, me], ROOM);
  }
}
