import { makeAutoObservable, reaction, runInAction } from 'mobx';
import type { Disposer, PageController } from '@/app/navigation/Layer';
import type { ChosenPlace } from '@/app/navigation/routeTable';
import { type TextKey, t } from '@/app/texts/texts';
import type { Position } from '@/device/positioning';
import { showToast } from '@/ui_kit/feedback/overlay';
import { MapCamera } from '@/ui_kit/map/MapCamera';
import { toWorld } from '@/ui_kit/map/mercator';
import { distanceBetween, roundToMeter } from '../distances';
import { orShanghai } from './coordinates';
import { makePlaceSearch } from './PlaceSearch';
import type { FoundPlace } from './placeServices';

const ZOOM = 15;
/** A point is named after the nearest place, unless that place is farther away than this. */
const MAX_NAMING_DISTANCE_M = 200;
/** The positions that a phone reports differ by up to this much even if it doesn't move. */
const POSITION_NOISE_M = 50;
/**
 * A search by name can start before the phone has been located. If the center of the search was off by more
 * than this, the search is repeated.
 */
const MAX_SEARCH_OFFSET_M = 2000;

interface Selection {
  /** Whether the user has typed a name. If so, the first search result becomes the selected place. */
  isByName: boolean;
  /** The app searches for places around this point. The point stays the same while the user types a name. */
  point?: Position;
  /** The tapped place, or the first result of the search for the typed name. */
  place?: FoundPlace;
}

const NOTHING_SELECTED: Selection = { isByName: false };

interface Location {
  readonly position?: Position;
  readonly isAllowed?: boolean;
  locate(): Promise<unknown>;
}

/**
 * Lets the user select a point on a map, by its name or from a list of places. The tick in the list, the
 * marker on the map and the result always match.
 */
export class MapChooserController implements PageController {
  text = '';
  /** While this is true, the list of places covers most of the map. */
  isTyping = false;
  readonly search = makePlaceSearch();
  readonly camera: MapCamera;
  private selection = NOTHING_SELECTED;
  /** The map's initial position. If none was passed to the page, this is the user's latest known position. */
  private start: Position;
  /**
   * Whether the map starts at the place nearest to the user, so that they don't have to share their exact
   * position.
   */
  private snapsToNearestPlace: boolean;
  private isLocating = false;

  constructor(
    private readonly initialPosition: Position | undefined,
    private readonly location: Location,
    { snapsToNearestPlace = false } = {},
  ) {
    this.snapsToNearestPlace = snapsToNearestPlace;
    this.start = orShanghai(initialPosition ?? location.position);
    this.camera = new MapCamera(this.start, ZOOM, { wrapsAround: true });
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): Disposer[] {
    void this.searchPlaces();
    if (!this.initialPosition) void this.locate();
    return [
      this.camera.subscribe((cause) => {
        if (cause === 'gesture') this.onMapMoved();
      }),
      reaction(() => this.markerPosition, this.showOnMap),
      reaction(() => this.location.position, this.onLocationFound),
    ];
  }

  close(): void {
    this.search.stop();
  }

  get places(): readonly FoundPlace[] {
    return this.search.found?.results ?? [];
  }

  /** Where the marker is, or will be when the map has stopped moving. */
  get markerPosition(): Position {
    const { selectedPosition, start, snapsToNearestPlace, places } = this;
    if (selectedPosition) return selectedPosition;
    const nearest = snapsToNearestPlace ? findNearest(places, start) : undefined;
    return nearest?.position ?? start;
  }

  /**
   * The place that is ticked in the list. If the user hasn't selected a place, the one nearest to the marker
   * is ticked.
   */
  get tickedPlace(): FoundPlace | undefined {
    return this.selection.place ?? findNearest(this.places, this.markerPosition);
  }

  /**
   * Whether the result may still change, because the phone is being located or a search by name is running.
   */
  get isResultPending(): boolean {
    const { selection, selectedPosition, search, isLocating } = this;
    return selection.isByName ? search.isSearching : isLocating && !selectedPosition;
  }

  changeText(text: string): void {
    // The field's clear button changes the text without focusing the field.
    this.setTyping(true);
    this.text = text;
    this.selectByName();
    void this.searchPlaces({ isDebounced: true });
  }

  /** While the user types, the app searches around the point that was selected before. */
  setTyping(isTyping: boolean): void {
    if (isTyping && !this.isTyping) this.selection = { ...this.selection, point: this.selectedPosition };
    this.isTyping = isTyping;
  }

  submit(): void {
    const isAlreadyFound = this.text.trim() && this.tickedPlace && !this.search.isSearching;
    if (isAlreadyFound) return;
    this.selectByName();
    void this.searchPlaces();
  }

  select(place: FoundPlace): void {
    this.isTyping = false;
    this.selection = { isByName: false, point: place.position ?? this.selectedPosition, place };
  }

  /** Called when the map stops moving after a gesture. */
  onMoveEnd(): void {
    const hasPlace = this.selection.place !== undefined;
    if (!hasPlace) void this.searchPlaces({ isDebounced: true });
  }

  /**
   * Returns to the initial position, or to the user's exact position if there is none. Locates the user
   * again, because the first position that a phone reports can be kilometers off.
   */
  returnToStart(): void {
    this.selection = NOTHING_SELECTED;
    this.snapsToNearestPlace = false;
    void this.searchPlaces();
    if (this.initialPosition) return;
    void this.locate().then(() => {
      const { position, isAllowed } = this.location;
      if (!position && isAllowed === false) showToast(t('placeEnableLocation'));
    });
  }

  retry(): void {
    void this.searchPlaces();
  }

  /** Closes the page with the result, or shows why there is none. */
  confirm(close: (place: ChosenPlace) => void): void {
    const { problem, result } = this;
    if (problem) showToast(t(problem));
    else close(result);
  }

  get result(): ChosenPlace {
    const { name = '', address = '' } = this.tickedPlace ?? {};
    return { name, address, ...roundToMeter(this.markerPosition) };
  }

  /** The message that explains why there is no result. */
  private get problem(): TextKey | undefined {
    const { selection, selectedPosition, search, initialPosition, location } = this;
    if (selection.isByName && !selection.place) return search.hasFailed ? 'loadFailed' : 'noResults';
    if (selectedPosition || initialPosition || location.position) return undefined;
    return location.isAllowed ? 'locationNotFound' : 'placeEnableLocation';
  }

  private get selectedPosition(): Position | undefined {
    return this.selection.place?.position ?? this.selection.point;
  }

  /** Updates the selection in each frame, so that the user can confirm it while the map is still moving. */
  private onMapMoved(): void {
    this.search.stop();
    this.selection = { isByName: false, point: this.camera.position };
  }

  /** Selects the first result for the typed name. If the name is empty, selects the previous point again. */
  private selectByName(): void {
    const { text, selection } = this;
    if (text.trim()) this.selection = { ...selection, isByName: true };
    else this.selection = { isByName: false, point: selection.point };
  }

  /** Moves `start` to the user's new position. A point that the user has already selected stays selected. */
  private onLocationFound(position: Position | undefined): void {
    if (!position || this.initialPosition) return;
    const distance = distanceBetween(position, this.start);
    if (distance < POSITION_NOISE_M) return;
    this.start = position;
    const { point, isByName } = this.selection;
    const wasSearchMisplaced = this.isLocating && distance > MAX_SEARCH_OFFSET_M;
    if (point || (isByName && !wasSearchMisplaced)) return;
    this.selection = { isByName };
    void this.searchPlaces();
  }

  private async locate(): Promise<void> {
    this.isLocating = true;
    await this.location.locate();
    runInAction(() => {
      this.isLocating = false;
    });
  }

  private async searchPlaces({ isDebounced = false } = {}): Promise<void> {
    const { search, text, selection, start } = this;
    const query = { text, around: selection.point ?? start };
    const isLatest = await (isDebounced ? search.searchDebounced(query) : search.searchNow(query));
    if (isLatest) this.selectFirstResult();
  }

  private selectFirstResult(): void {
    const { selection, places } = this;
    if (!selection.isByName) return;
    this.selection = { ...selection, place: places.find(({ position }) => position) };
  }

  private showOnMap(position: Position): void {
    const isShown = distanceBetween(position, this.camera.position) < 1;
    if (!isShown) void this.camera.flyTo({ center: toWorld(position), zoom: ZOOM });
  }
}

/**
 * Returns the place nearest to a point, or undefined if all places are farther away than
 * `MAX_NAMING_DISTANCE_M`.
 */
function findNearest(places: readonly FoundPlace[], point: Position): FoundPlace | undefined {
  let nearest: FoundPlace | undefined;
  let shortestDistance = MAX_NAMING_DISTANCE_M;
  for (const place of places) {
    if (!place.position) continue;
    const distance = distanceBetween(point, place.position);
    if (distance >= shortestDistance) continue;
    nearest = place;
    shortestDistance = distance;
  }
  return nearest;
}
