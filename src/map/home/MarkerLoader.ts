import { makeAutoObservable, runInAction } from 'mobx';
import type { MapRegion } from '@/api/client/search';
import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import { overlay, showToast } from '@/ui_kit/feedback/overlay';
import type { MapCamera } from '@/ui_kit/map/MapCamera';
import type { MapMarkers } from './MapMarkers';
import { EDGE_MARGIN_PX, scaleRegion, visibleRegion } from './mapRegion';

const DEBOUNCE_MS = 1000;
/** If nobody is in view, the search continues in a region that is larger by the first factor, and so on. */
const WIDER_SEARCH_FACTORS = [2, 4];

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
  private latestLoadId = 0;
  private loadTimer?: ReturnType<typeof setTimeout>;
  private newcomersTimer?: ReturnType<typeof setTimeout>;

  constructor(
    private readonly services: Services,
    private readonly camera: MapCamera,
    private readonly markers: MapMarkers,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  async load({ savesToCache = false, mayZoomOut = true }: LoadOptions = {}): Promise<void> {
    const loadId = this.begin();
    const view = visibleRegion(this.camera);
    const widerRegions = mayZoomOut ? WIDER_SEARCH_FACTORS.map((factor) => scaleRegion(view, factor)) : [];
    for (const region of [view, ...widerRegions]) {
      const result = await this.markers.load(region, { savesToCache, updatesPositions: true });
      if (loadId !== this.latestLoadId) return;
      if (result === 'found' && region !== view) await this.zoomOutTo(region);
      if (result !== 'nobody') break;
    }
    this.end(loadId);
  }

  /** Reloads the map at the user's request, and shows a message if loading fails. */
  async reload(): Promise<void> {
    const { root } = this.services;
    const tab = root?.shownTab;
    await this.load();
    const hasUserLeft = root?.shownTab !== tab;
    if (this.markers.hasFailed && !overlay.toast && !hasUserLeft) showToast(t('loadFailed'));
  }

  /** Removes all people from the map, then loads and caches those who match the filter. */
  async applyFilter(): Promise<void> {
    this.markers.clearPeople();
    await this.load({ savesToCache: true });
  }

  /** Loads the markers in view, unless the user moves the map again within a second. */
  loadDebounced(): void {
    const loadId = this.begin();
    clearTimeout(this.loadTimer);
    this.loadTimer = setTimeout(async () => {
      await this.markers.load(visibleRegion(this.camera));
      this.end(loadId);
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
    this.latestLoadId++;
    this.isLoading = false;
  }

  close(): void {
    this.cancel();
    clearTimeout(this.newcomersTimer);
  }

  /** Returns the id of the new load. */
  private begin(): number {
    this.isLoading = true;
    return ++this.latestLoadId;
  }

  private end(loadId: number): void {
    if (loadId !== this.latestLoadId) return;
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
