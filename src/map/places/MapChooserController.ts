import { makeAutoObservable, reaction, runInAction } from 'mobx';
import type { Disposer, PageController } from '@/app/navigation/Layer';
import type { ChosenPlace } from '@/app/navigation/routeTable';
import { type TextKey, t } from '@/app/texts/texts';
import type { Position } from '@/device/positioning';
import { showToast } from '@/ui_kit/feedback/overlay';
import { MapCamera } from '@/ui_kit/map/MapCamera';
import { toWorld } from '@/ui_kit/map/mercator';
import { distanceBetween, roundToMetre } from '../distances';
import { orShanghai } from './coordinates';
import { makePlaceSearch } from './PlaceSearch';
import type { FoundPlace } from './placeServices';

const ZOOM = 15;
/** In metres: a place so near lends its name to the point under the mark. */
const NEIGHBOUR = 200;
/** In metres: phones place somebody who stands still now here, now there. */
const DOUBT = 50;
/** In metres: what was looked for around a point so far away is of no use. */
const ELSEWHERE = 2000;

/** What the user means: where the map begins, until he says more. */
interface Aim {
  /** Where he has put the mark. Places are looked for around it. */
  at?: Position;
  /** He has typed a name, and means what it finds first. */
  isSought?: boolean;
  /** What that has found, or what he has tapped. */
  place?: FoundPlace;
}

/** A point that the user chooses on the map or by its name. List, tick and mark always mean the same point. */
export class MapChooserController implements PageController {
  text = '';
  /** The search has the keyboard, and most of the screen. */
  isTyping = false;
  readonly search = makePlaceSearch();
  readonly camera: MapCamera;
  private aim: Aim = {};
  private start: Position;
  private isLocating = false;

  /**
   * Without a place to begin with, the map begins where the user is. `besideUser` puts the mark on the place next to him:
   * nobody need tell where exactly he stands.
   */
  constructor(
    private readonly given: Position | undefined,
    private readonly location: {
      readonly position?: Position;
      readonly isAllowed?: boolean;
      locate(): Promise<unknown>;
    },
    private besideUser = false,
  ) {
    this.start = orShanghai(given ?? location.position);
    this.camera = new MapCamera(this.start, ZOOM, { wrapsAround: true });
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): Disposer[] {
    void this.lookAround();
    if (!this.given) void this.locate();
    return [
      this.camera.subscribe((by) => by === 'gesture' && this.onMoved()),
      reaction(() => this.mark, this.show),
      reaction(() => this.location.position, this.onLocationFound),
    ];
  }

  close(): void {
    this.search.stop();
  }

  get places(): readonly FoundPlace[] {
    return this.search.found?.results ?? [];
  }

  /** Where the mark stands, or will once the map has arrived. */
  get mark(): Position {
    const { away, start, besideUser, places } = this;
    const neighbour = besideUser ? nearest(places, start) : undefined;
    return away ?? neighbour?.position ?? start;
  }

  /** The ticked place. Beside a point that the user has put the mark on, it only names it. */
  get chosen(): FoundPlace | undefined {
    return this.aim.place ?? nearest(this.places, this.mark);
  }

  /**
   * The mark doesn't stand yet where its user means: he may have gone far since the phone knew his place, or has asked
   * for another one. Nobody waits who has moved the map.
   */
  get isResultPending(): boolean {
    const { aim, away, search, isLocating } = this;
    return aim.isSought ? search.isSearching : isLocating && !away;
  }

  /** The field's cross empties it before it has the keyboard. */
  changeText(text: string): void {
    this.setTyping(true);
    this.text = text;
    this.aimAtName();
    void this.lookAround({ soon: true });
  }

  /** Whoever goes on typing still looks around the same point, and whoever begins anew around what he has found. */
  setTyping(isTyping: boolean): void {
    if (isTyping && !this.isTyping) this.aim = { ...this.aim, at: this.away };
    this.isTyping = isTyping;
  }

  /** What somebody has typed may have been found before he says that he searches for it. */
  submit(): void {
    if (this.text.trim() && this.chosen && !this.search.isSearching) return;
    this.aimAtName();
    void this.lookAround();
  }

  choose(place: FoundPlace): void {
    this.isTyping = false;
    this.aim = { at: place.position ?? this.away, place };
  }

  /** The user has moved the map. Whoever has chosen a place while it glided has ended that, and keeps his choice. */
  onMoveEnd(): void {
    if (!this.aim.place) void this.lookAround({ soon: true });
  }

  /**
   * The first place that a phone tells may be kilometres off: whoever wants to be there again is looked for anew. He means
   * the very point.
   */
  returnToStart(): void {
    this.aim = {};
    this.besideUser = false;
    void this.lookAround();
    if (this.given) return;
    void this.locate().then(() => {
      const { position, isAllowed } = this.location;
      if (!position && isAllowed === false) showToast(t('placeEnableLocation'));
    });
  }

  retry(): void {
    void this.lookAround();
  }

  /** Closes the page with its answer, or says what is missing. */
  confirm(close: (place: ChosenPlace) => void): void {
    const { missing, result } = this;
    if (missing) showToast(t(missing));
    else close(result);
  }

  get result(): ChosenPlace {
    const { name = '', address = '' } = this.chosen ?? {};
    return { name, address, ...roundToMetre(this.mark) };
  }

  /** A name that finds nothing is no place, and where the map begins is none before its user has been found. */
  private get missing(): TextKey | undefined {
    const { aim, away, search, given, location } = this;
    if (aim.isSought && !aim.place) return search.hasFailed ? 'loadFailed' : 'noResults';
    if (away || given || location.position) return undefined;
    return location.isAllowed ? 'locationNotFound' : 'placeEnableLocation';
  }

  /** Where the user has gone; nothing as long as he means the place where the map begins. */
  private get away(): Position | undefined {
    return this.aim.place?.position ?? this.aim.at;
  }

  /** What is being searched lies elsewhere. While the map still glides, its user may already say that this is the place. */
  private onMoved(): void {
    this.search.stop();
    this.aim = { at: this.camera.position };
  }

  /** Whoever gives up his search means the point where he was. */
  private aimAtName(): void {
    this.aim = this.text.trim() ? { ...this.aim, isSought: true } : { at: this.aim.at };
  }

  /** The phone may find its place only now. Whoever has gone on to another one isn't taken back. */
  private onLocationFound(position: Position | undefined): void {
    if (!position || this.given) return;
    const way = distanceBetween(position, this.start);
    if (way < DOUBT) return;
    this.start = position;
    const { at, isSought } = this.aim;
    if (at || (isSought && !(this.isLocating && way > ELSEWHERE))) return;
    this.aim = { isSought };
    void this.lookAround();
  }

  private async locate(): Promise<void> {
    this.isLocating = true;
    await this.location.locate();
    runInAction(() => {
      this.isLocating = false;
    });
  }

  private async lookAround({ soon = false } = {}): Promise<void> {
    const { search, text, aim, start } = this;
    const ask = soon ? search.searchDebounced : search.search;
    if (await ask({ text, around: aim.at ?? start })) this.takeFirst();
  }

  private takeFirst(): void {
    const { aim, places } = this;
    if (aim.isSought) this.aim = { ...aim, place: places.find(({ position }) => position) };
  }

  private show(mark: Position): void {
    // Fingers have the map there already.
    if (distanceBetween(mark, this.camera.position) < 1) return;
    void this.camera.flyTo({ centre: toWorld(mark), zoom: ZOOM });
  }
}

/** Nothing where none is a neighbour. */
function nearest(places: readonly FoundPlace[], point: Position): FoundPlace | undefined {
  const distanceTo = (place?: FoundPlace) =>
    place?.position ? distanceBetween(point, place.position) : NEIGHBOUR;
  return places.reduce<FoundPlace | undefined>(
    (best, place) => (distanceTo(place) < distanceTo(best) ? place : best),
    undefined,
  );
}
