import { compareStructural, makeAutoObservable, reaction, runInAction } from 'mobx';
import { isWithinPastWeek } from '@/app/dates';
import { guides } from '@/app/navigation/guides';
import type { PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import { openAppSettings } from '@/device/appSettings';
import { showTipDialog } from '@/ui_kit/dialogs/showTipDialog';
import { hideLoading, showLoading } from '@/ui_kit/feedback/overlay';
import { explainPermission } from '@/ui_kit/permissions/askPermission';
import { toMetre, whenElsewhere } from '../distances';
import type { NearbyFilter } from '../NearbyFilter';
import { makeNearbyList } from '../near/makeNearbyList';
import type { Pin, Pins } from '../pins/Pins';
import { nearbyFilterOf, pinsOf } from '../stores';
import { mayBrowseNearby } from '../UserFilter';
import { HomeMap } from './HomeMap';

const HIDDEN_SINCE = 'hide_shadow_button_time';
const PIN_ZOOM = 15;

export type HomeView = 'map' | 'near';

const homes = new WeakMap<Services, HomeController>();

/** The first tab, while the root screen is open. */
export const homeOf = (services: Services) => homes.get(services);

/** The first tab: who is around, on a map and in a list. */
export class HomeController implements PageController {
  view: HomeView = 'map';
  /** Near has been opened; from then on it keeps its place. */
  hasNear = false;
  isFilterPanelOpen = false;
  /** Whether the map's buttons show what it can leave out. */
  hasDisplayOptions = false;
  /** The user has come to put a pin somewhere. */
  private isPlacingPin = false;
  readonly map: HomeMap;
  readonly filter: NearbyFilter;
  readonly pins: Pins;
  readonly near: ReturnType<typeof makeNearbyList>;
  private isStarted = false;

  constructor(private readonly services: Services) {
    this.filter = nearbyFilterOf(services);
    this.pins = pinsOf(services);
    this.map = new HomeMap(services, this.filter);
    this.near = makeNearbyList(services, this.filter);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready() {
    homes.set(this.services, this);
    void this.filter.restore();
    void this.map.markers.restore();
    void this.pins.load();
    const { location, device } = this.services;
    if (this.isExplained) void location.check();
    return [
      ...this.map.ready(),
      device.lifecycle.afterLongAway(this.lookAgain),
      // Whoever was here when it closed, to a teenager or for lack of leave, may be gone.
      reaction(
        () => this.isLooking,
        (isLooking) => isLooking && this.isStarted && this.lookAgain(),
      ),
      // The filter can be changed on any page that shows people nearby, and a pin comes once it has been paid.
      reaction(
        () => this.filter.edition,
        () => this.findOthers(),
      ),
      // Somewhere else others are near; before the phone has found its place for the first time, nobody is.
      whenElsewhere(location, () => this.hasNear && this.near.refetchLoaded()),
      reaction(
        () => this.access,
        () => this.view === 'near' && this.explain(),
      ),
      reaction(
        () => [this.pinCount, this.services.im.syncs],
        () => this.pins.load(),
        { equals: compareStructural },
      ),
    ];
  }

  close(): void {
    homes.delete(this.services);
    this.map.close();
  }

  /** Whether the app may know where the user is. */
  get access(): 'unknown' | 'refused' | 'granted' {
    if (!this.isExplained) return 'refused';
    const { isAllowed } = this.services.location;
    return isAllowed === undefined ? 'unknown' : isAllowed ? 'granted' : 'refused';
  }

  get isTeenMode(): boolean {
    return this.services.store.getBool('teenage_mode');
  }

  get mayBrowse(): boolean {
    return mayBrowseNearby(this.services.currentUser.profile);
  }

  /** The button that offers a pin here. Whoever has put it away sees it again next week, unless he has pins. */
  get offersPin(): boolean {
    const isAsked = this.isPlacingPin && this.pins.spare !== undefined;
    return isAsked || (this.map.isAway && !this.hidesPinOffer);
  }

  get pinCount(): number {
    return this.services.currentUser.profile.shadowCount;
  }

  hidePinOffer(isHidden: boolean): void {
    const { store } = this.services;
    if (isHidden) this.isPlacingPin = false;
    void (isHidden ? store.setInt(HIDDEN_SINCE, Date.now()) : store.remove(HIDDEN_SINCE));
  }

  get hidesPinOffer(): boolean {
    const hiddenSince = this.services.store.getInt(HIDDEN_SINCE);
    return hiddenSince !== 0 && (this.pinCount > 0 || isWithinPastWeek(hiddenSince));
  }

  /** Puts a pin where the map looks. */
  async placePin(pin: Pin): Promise<void> {
    const position = toMetre(this.map.camera.position);
    if (this.pins.isTaken(position)) return showTipDialog(t('pinTooClose'));
    showLoading();
    await this.pins.place(pin, position).finally(hideLoading);
    runInAction(() => {
      this.isPlacingPin = false;
    });
  }

  /** Leads to the map, from wherever the user is; a pin that stands nowhere yet is to be placed there. */
  async showPin({ position }: Pin): Promise<void> {
    this.view = 'map';
    this.isPlacingPin = !position;
    this.services.root?.showTab(0);
    if (!position) return;
    await this.map.flyTo(position, PIN_ZOOM);
    this.map.onRest();
  }

  /** The way out of the page that asks for the user's position. */
  async allowLocation(): Promise<void> {
    const { location } = this.services;
    if (!(await explainPermission(this.services, 'nearbyUsers'))) return;
    if (await location.check()) return;
    await openAppSettings();
    await location.check({ mayAsk: false });
  }

  show(view: HomeView): void {
    this.view = view;
    // Out of sight it would take the next press of the back button.
    this.isFilterPanelOpen = false;
    if (view === 'near' && !this.hasNear) {
      this.hasNear = true;
      void this.filter.restore().then(this.near.start);
    }
    this.explain();
  }

  showDisplayOptions(isShown: boolean): void {
    this.hasDisplayOptions = isShown;
  }

  /** While the app may not know where the user is, there is nobody to choose from. */
  toggleFilterPanel(): void {
    if (this.isFilterPanelOpen) this.isFilterPanelOpen = false;
    else if (this.access === 'granted') this.isFilterPanelOpen = true;
    else void this.allowLocation();
  }

  /** The map has been drawn; it is drawn again whenever the user comes back to its tab. */
  async startMap(): Promise<void> {
    const { location } = this.services;
    // A phone that found no place indoors may find one by now.
    if (this.isStarted) return void (location.position ?? location.locate());
    this.isStarted = true;
    await this.map.start();
    // Whoever is already in the list gets it when he comes back.
    if (this.view === 'map') this.explain();
  }

  /** The guides point at what is there only once the user's position is known. */
  private explain(): void {
    const { root, store } = this.services;
    const { view, access, mayBrowse } = this;
    if (access !== 'granted' || (view === 'near' && mayBrowse)) return;
    if (!store.getBool(guides[view].seen)) root?.showGuide(view);
  }

  /** Somebody or some place has just appeared on the map. */
  showNewcomers(): void {
    if (this.isLooking) this.map.showNewcomers();
  }

  private lookAgain(): void {
    if (!this.isLooking) return;
    void this.map.lookAgain();
    if (this.hasNear) void this.near.refetchLoaded();
  }

  private findOthers(): void {
    void this.map.showFiltered();
    if (this.hasNear) void this.near.reset();
  }

  private get isLooking(): boolean {
    return this.access === 'granted' && !this.isTeenMode;
  }

  private get isExplained(): boolean {
    return this.services.store.getBool('permission_location');
  }
}
