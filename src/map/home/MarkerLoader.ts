import { makeAutoObservable, runInAction } from 'mobx';
import type { MapRegion } from '@/api/client/search';
import type { MapCamera } from '@/ui_kit/map/MapCamera';
import type { MapMarkers } from './MapMarkers';
import { EDGE_MARGIN_PX, scaleRegion, visibleRegion } from './mapRegion';

const DEBOUNCE_MS = 1000;

interface LoadOptions {
  /**
   * Caches the result. When the app starts the next time, the map shows the cached markers until newer ones
   * are loaded.
   */
  savesToCache?: boolean;
  /** Zooms out if nobody is in view, so that the user sees the people who are nearest. */
  mayZoomOut?: boolean;
}

/** Loads the people and places in view. */
export class MarkerLoader {
  isLoading = false;
  /** The id of the latest load. Earlier loads no longer move the map or end the loading state. */
  private latestLoad = 0;
  private loadTimer?: ReturnType<typeof setTimeout>;
  private newcomersTimer?: ReturnType<typeof setTimeout>;

  constructor(
    private readonly camera: MapCamera,
    private readonly markers: MapMarkers,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  async load({ savesToCache = false, mayZoomOut = true }: LoadOptions = {}): Promise<void> {
    const load = this.begin();
    const view = visibleRegion(this.camera);
    const regions = mayZoomOut ? [view, scaleRegion(view, 2), scaleRegion(view, 4)] : [view];
    for (const region of regions) {
      const result = await this.markers.load(region, { savesToCache, updatesPositions: true });
      const hasNewerLoad = load !== this.latestLoad;
      if (hasNewerLoad) return;
      if (result === 'nobody') continue;
      if (result === 'found' && region !== view) await this.zoomOutTo(region);
      break;
    }
    this.end(load);
  }

  /** Loads the markers in view once the user has stopped moving the map. */
  loadDebounced(): void {
    const load = this.begin();
    clearTimeout(this.loadTimer);
    this.loadTimer = setTimeout(async () => {
      await this.markers.load(visibleRegion(this.camera));
      this.end(load);
    }, DEBOUNCE_MS);
  }

  /**
   * Loads people and places that have just appeared nearby. Debounced, because the server can announce many
   * of them at once.
   */
  loadNewcomers(): void {
    clearTimeout(this.newcomersTimer);
    this.newcomersTimer = setTimeout(() => this.markers.load(visibleRegion(this.camera)), DEBOUNCE_MS);
  }

  /**
   * Cancels a scheduled load. If a load is already running, it still adds its markers, but `isLoading`
   * becomes false.
   */
  cancel(): void {
    clearTimeout(this.loadTimer);
    this.latestLoad++;
    this.isLoading = false;
  }

  close(): void {
    this.cancel();
    clearTimeout(this.newcomersTimer);
  }

  private begin(): number {
    this.isLoading = true;
    return ++this.latestLoad;
  }

  private end(load: number): void {
    if (load !== this.latestLoad) return;
    runInAction(() => {
      this.isLoading = false;
    });
  }

  private zoomOutTo({ latMin, latMax, lngMin, lngMax }: MapRegion): Promise<void> {
    const corners = [
      { latitude: latMin, longitude: lngMin },
      { latitude: latMax, longitude: lngMax },
    ];
    return this.camera.flyTo(this.camera.viewThatFits(corners, EDGE_MARGIN_PX));
  }
}
