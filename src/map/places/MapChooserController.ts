import { makeAutoObservable, reaction, runInAction } from 'mobx';
import type { Ending, PageController } from '@/app/navigation/Layer';
import type { ChosenPlace } from '@/app/navigation/routeTable';
import { t } from '@/app/texts/texts';
import type { Position } from '@/device/positioning';
import { showToast } from '@/ui_kit/feedback/overlay';
import { MapCamera } from '@/ui_kit/map/MapCamera';
import { toWorld } from '@/ui_kit/map/mercator';
import { distanceBetween, toMetre } from '../distances';
import { orShanghai } from './coordinates';
import { PlaceSearch } from './PlaceSearch';
import type { FoundPlace } from './placeServices';

const ZOOM = 15;
/** In metres: a place so near lends its name to the point under the mark. */
const NEIGHBOUR = 200;
/** In metres: phones place somebody who stands still now here, now there. */
const DOUBT = 50;
/** In metres: what was looked for around a point so far away is of no use. */
const ELSEWHERE = 2000;

/** A point that the user chooses on the map or by its name. List, tick and mark always mean the same point. */
export class MapChooserController implements PageController {
  text = '';
  /** The search has the keyboard, and most of the screen. */
  isTyping = false;
  /** The ticked place. */
  chosen?: FoundPlace;
  readonly search = new PlaceSearch();
  readonly camera: MapCamera;
  private start: Position;
  private isLocating = false;
  /** Where the mark stands, or will once the map has arrived. */
  private point: Position;
  /** Where it stood as its user typed a name. Until he chooses himself, he means what that finds first. */
  private soughtFrom?: Position;
  /** The user has put the mark there himself, and means that point: a place beside it only names it. */
  private isPlaced = false;

  /** Without a place to begin with, the map begins where the user is. */
  constructor(
    private readonly given: Position | undefined,
    private readonly location: {
      readonly position?: Position;
      readonly isAllowed?: boolean;
      locate(): Promise<unknown>;
    },
  ) {
    this.start = orShanghai(given ?? location.position);
    this.point = this.start;
    this.camera = new MapCamera(this.start, ZOOM, { turns: true });
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): Ending[] {
    void this.lookAround();
    const follow = this.camera.follow((by) => by === 'gesture' && this.onMoved());
    if (this.given) return [follow];
    void this.locate();
    return [
      follow,
      reaction(
        () => this.location.position,
        (position) => position && distanceBetween(position, this.start) > DOUBT && this.learnStart(position),
      ),
    ];
  }

  close(): void {
    this.search.stop();
  }

  /**
   * The mark doesn't stand yet where its user means: he may have gone far since the phone knew his place, or has asked
   * for another one. Nobody waits who has moved the map.
   */
  get isWaiting(): boolean {
    const { search, soughtFrom, isLocating, answer, start } = this;
    return (search.isSearching && soughtFrom !== undefined) || (isLocating && answer === start);
  }

  type(text: string): void {
    this.text = text;
    this.soughtFrom = text.trim() ? this.point : undefined;
    void this.lookAroundSoon();
  }

  setTyping(isTyping: boolean): void {
    this.isTyping = isTyping;
    if (!isTyping) this.showFound();
  }

  /** Whoever searches for something wants to see it. What he has typed may have been found before he says so. */
  async submit(): Promise<void> {
    if (this.text.trim()) {
      if (this.chosen) return;
      this.soughtFrom = this.point;
    }
    await this.lookAround();
  }

  choose(place: FoundPlace): void {
    this.isTyping = false;
    this.soughtFrom = undefined;
    this.chosen = place;
    if (place.position) this.show(place.position);
  }

  /** The user has moved the map. Whoever has chosen a place while it glided has ended that, and keeps his choice. */
  async onRest(): Promise<void> {
    if (!this.chosen) await this.lookAroundSoon();
  }

  /** The first place that a phone tells may be kilometres off: whoever wants to be there again is looked for anew. */
  goBackToStart(): void {
    this.soughtFrom = undefined;
    this.show(this.start);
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

  /** Closes the page with its answer, but not with the place where a map begins that nobody has been found on. */
  confirm(close: (place: ChosenPlace) => void): void {
    const { given, location, answer, start, result } = this;
    if (given || location.position || answer !== start) close(result);
    else showToast(t(location.isAllowed ? 'locationNotFound' : 'placeEnableLocation'));
  }

  get result(): ChosenPlace {
    const { chosen, isPlaced } = this;
    return {
      name: chosen ? (chosen.name ?? t('unknownLocation')) : t('places'),
      address: chosen ? (chosen.address ?? '') : t('unknownLocation'),
      ...toMetre(this.answer),
      ...(!isPlaced && chosen?.position && { namesake: toMetre(chosen.position) }),
    };
  }

  /** What is being searched lies elsewhere. While the map still glides, its user may already say that this is the place. */
  private onMoved(): void {
    this.search.stop();
    this.point = this.camera.position;
    this.isPlaced = true;
    this.soughtFrom = undefined;
    this.chosen = undefined;
  }

  /** While somebody types, the map doesn't show yet what that has found. */
  private get answer(): Position {
    return (this.soughtFrom && this.chosen?.position) || this.point;
  }

  /** The phone may find its place only now. Whoever has gone on to another one isn't taken back. */
  private learnStart(position: Position): void {
    const { start, point, soughtFrom } = this;
    this.start = position;
    if ((soughtFrom ?? point) !== start) return;
    const isOfUse = soughtFrom && (!this.isLocating || distanceBetween(position, start) < ELSEWHERE);
    // The map has gone on to what the name has found.
    if (isOfUse && point !== start) return;
    this.soughtFrom &&= position;
    this.show(position);
    if (!isOfUse) void this.lookAround();
  }

  private async locate(): Promise<void> {
    this.isLocating = true;
    await this.location.locate();
    runInAction(() => {
      this.isLocating = false;
    });
  }

  private async lookAround(): Promise<void> {
    this.chosen = undefined;
    if (await this.search.search(this.text, this.point)) this.tick();
  }

  private async lookAroundSoon(): Promise<void> {
    this.chosen = undefined;
    if (await this.search.searchSoon(this.text, this.point)) this.tick();
  }

  /** Whoever has typed a name means what it finds first, and not where he is himself. */
  private tick(): void {
    if (this.soughtFrom) this.chosen = this.search.places.find(({ position }) => position);
    else this.tickNeighbour();
    if (!this.isTyping) this.showFound();
  }

  /** The map waits for the end of the typing: until then all that is looked for lies around the same point. */
  private showFound(): void {
    if (this.soughtFrom && this.chosen?.position) this.show(this.chosen.position);
  }

  private tickNeighbour(): void {
    const distanceOf = (place?: FoundPlace) => place?.distance ?? NEIGHBOUR;
    for (const place of this.search.places) {
      if (distanceOf(place) < distanceOf(this.chosen)) this.chosen = place;
    }
  }

  private show(position: Position): void {
    this.point = position;
    this.isPlaced = false;
    void this.camera.flyTo({ centre: toWorld(position), zoom: ZOOM });
  }
}
