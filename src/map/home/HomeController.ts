import { makeAutoObservable, reaction } from 'mobx';
import { guides } from '@/app/navigation/guides';
import type { Disposer, PageController } from '@/app/navigation/Layer';
import { isTeenModeOn } from '@/app/navigation/teenMode';
import type { Services } from '@/app/services';
import { ensureLocationPermission } from '@/ui_kit/permissions/ensurePermission';
import { onUserTravel } from '../distances';
import type { NearbyFilter } from '../NearbyFilter';
import { makeNearbyList } from '../near/makeNearbyList';
import { mayBrowseNearby } from '../nearbySearch';
import { PinPlacement } from '../pins/PinPlacement';
import type { Pin, Pins } from '../pins/Pins';
import { nearbyFilterOf, pinsOf } from '../stores';
import { HomeMap } from './HomeMap';

export type HomeView = 'map' | 'near';

const homes = new WeakMap<Services, HomeController>();

/** Returns the controller of the home tab. Undefined while the root screen isn't open. */
export const homeOf = (services: Services) => homes.get(services);

/** The home tab: the people nearby, on a map and in a list. */
export class HomeController implements PageController {
  view: HomeView = 'map';
  /** Once the nearby list has been opened, it stays mounted and keeps its scroll position. */
  isListMounted = false;
  isFilterPanelOpen = false;
  readonly map: HomeMap;
  readonly filter: NearbyFilter;
  readonly pins: Pins;
  readonly pinPlacement: PinPlacement;
  readonly nearbyList: ReturnType<typeof makeNearbyList>;
  private isMapStarted = false;

  constructor(private readonly services: Services) {
    this.filter = nearbyFilterOf(services);
    this.pins = pinsOf(services);
    this.map = new HomeMap(services, this.filter);
    this.pinPlacement = new PinPlacement(services, this.pins, this.map);
    this.nearbyList = makeNearbyList(services, this.filter);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): Disposer[] {
    homes.set(this.services, this);
    void this.filter.restore();
    void this.map.loader.restore();
    if (this.hasLocationConsent) void this.services.location.checkPermission();
    return [
      ...this.map.ready(),
      ...this.keepPeopleUpdated(),
      this.pins.keepUpdated(),
      // The guide to the list waits for the location permission. `startMap` shows the guide to the map.
      reaction(
        () => this.locationAccess,
        () => {
          if (this.view === 'near') this.showGuide();
        },
      ),
    ];
  }

  /** Refreshes the people on the map and in the list when other people may be nearby. */
  private keepPeopleUpdated(): Disposer[] {
    const { location, device } = this.services;
    return [
      device.lifecycle.refreshWhenOutdated(this.refreshAfterAbsence),
      // The map isn't updated in teen mode or without the location permission. Refresh it when it can show
      // people again.
      reaction(
        () => this.canShowPeople,
        (canShowPeople) => {
          if (canShowPeople && this.isMapStarted) this.refreshAfterAbsence();
        },
      ),
      // Apply the filter whenever the user changes it, here or on another page.
      reaction(
        () => this.filter.queryKey,
        () => this.applyFilter(),
      ),
      // Reload the nearby list when the user has moved, or when their position is first known.
      onUserTravel(location, () => {
        if (this.isListMounted) void this.nearbyList.refetchLoaded();
      }),
    ];
  }

  close(): void {
    homes.delete(this.services);
    this.map.close();
  }

  /**
   * Whether the app may use the phone's position. The state is "unknown" until the location permission has
   * been checked.
   */
  get locationAccess(): 'unknown' | 'refused' | 'granted' {
    if (!this.hasLocationConsent) return 'refused';
    const { isAllowed } = this.services.location;
    if (isAllowed === undefined) return 'unknown';
    return isAllowed ? 'granted' : 'refused';
  }

  get isTeenMode(): boolean {
    return isTeenModeOn(this.services.store);
  }

  get mayBrowse(): boolean {
    return mayBrowseNearby(this.services.currentUser.profile);
  }

  get pinCount(): number {
    return this.services.currentUser.pinCount;
  }

  /**
   * Opens the map at one of the user's pins (extra positions on the map). If the pin has no position yet, the
   * user can choose one on the map.
   */
  async showPin(pin: Pin): Promise<void> {
    this.show('map');
    this.services.root?.showTab('map');
    await this.pinPlacement.show(pin);
  }

  askForLocation(): void {
    void ensureLocationPermission(this.services, 'nearbyUsers');
  }

  show(view: HomeView): void {
    this.view = view;
    // An open panel or menu would handle the back button even while it is hidden.
    this.isFilterPanelOpen = false;
    this.map.closeOptions();
    if (view === 'near' && !this.isListMounted) {
      this.isListMounted = true;
      void this.filter.restore().then(this.nearbyList.start);
    }
    this.showGuide();
  }

  /**
   * Opens or closes the filter panel. Without the location permission, asks for the permission instead,
   * because there is nobody to filter.
   */
  toggleFilterPanel(): void {
    if (this.isFilterPanelOpen) this.isFilterPanelOpen = false;
    else if (this.locationAccess === 'granted') this.isFilterPanelOpen = true;
    else this.askForLocation();
  }

  /** Called when the map is first shown, and whenever the user returns to its tab. */
  async startMap(): Promise<void> {
    const { location } = this.services;
    if (this.isMapStarted) {
      // The position may still be unknown, for example because the user was indoors.
      if (!location.position) void location.locate();
      return;
    }
    this.isMapStarted = true;
    await this.map.start();
    // If the user has already switched to the list, the map's guide waits until they return.
    if (this.view === 'map') this.showGuide();
  }

  /** Shows the guide to the current view once, as soon as the location permission is granted. */
  private showGuide(): void {
    const { root, store } = this.services;
    const { view, locationAccess, mayBrowse } = this;
    // The guide to the list shows how to unlock the list.
    const isUnneeded = view === 'near' && mayBrowse;
    if (locationAccess !== 'granted' || isUnneeded) return;
    if (!store.getBool(guides[view].dismissedKey)) root?.showGuide(view);
  }

  /** Called when the server announces a new person or place nearby. */
  showNewcomers(): void {
    if (this.canShowPeople) this.map.loader.loadNewcomers();
  }

  private refreshAfterAbsence(): void {
    if (!this.canShowPeople) return;
    void this.map.refreshAfterAbsence();
    if (this.isListMounted) void this.nearbyList.refetchLoaded();
  }

  private applyFilter(): void {
    void this.map.loader.applyFilter();
    if (this.isListMounted) void this.nearbyList.reset();
  }

  private get canShowPeople(): boolean {
    return this.locationAccess === 'granted' && !this.isTeenMode;
  }

  private get hasLocationConsent(): boolean {
    return this.services.store.getBool('permission_location');
  }
}
