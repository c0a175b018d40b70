import { makeAutoObservable, runInAction } from 'mobx';
import { cachedReply } from '@/api/client/cachedReply';
import { TrackOnline } from '@/api/client/track';
import type { Disposer, PageController } from '@/app/navigation/Layer';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { SingleFlight } from '@/app/SingleFlight';
import type { Services } from '@/app/services';
import { sessionHook, sessionScoped } from '@/app/session/sessionScoped';
import { openAppSettings } from '@/device/appSettings';
import type { Position } from '@/device/positioning';
import { isSameLocation } from '@/map/distances';
import { explainPermission } from '@/ui_kit/permissions/ensurePermission';
import type { Region } from '../Region';
import { RegionContent } from './RegionContent';

const REGION_RETRY_MS = 3000;

/** The City tab. It shows the region where the user is, until they select another one. */
export class CityTabController implements PageController {
  /** The region where the user is. */
  currentRegion?: Region;
  /** The user's position when `currentRegion` was found. Undefined if the region comes from the cache. */
  private regionFoundAt?: Position;
  content?: RegionContent;
  /** True until it is known whether there is a region to show. */
  isLocating = true;
  /** True if the server didn't answer when it was asked for the region. */
  hasFailed = false;
  /** Set by the view. */
  scrollToTop?: () => void;
  /** False once the user has selected a region other than their own. */
  private followsUser = true;
  private restoring?: Promise<void>;
  private readonly refreshing = new SingleFlight(() => this.refreshAll());

  constructor(private readonly services: Services) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): Disposer[] {
    void this.refresh();
    const { lifecycle } = this.services.device;
    return [
      lifecycle.listen((state) => state === 'resumed' && void this.onAppResumed()),
      lifecycle.afterLongAbsence(() => this.content?.refreshAfterAbsence()),
    ];
  }

  /** Shows the cached region, or the one that the user selected last. */
  restore(): Promise<void> {
    this.restoring ??= this.restoreFromCache();
    return this.restoring;
  }

  /** Updates the region and its content. Called whenever the user opens the tab. */
  refresh(): Promise<void> {
    return this.refreshing.run();
  }

  async openRegionSwitcher(): Promise<void> {
    const result = await openNamedRoute('/nearby_change_city');
    if (result) this.selectRegion(result.area);
  }

  selectRegion(region: Region): void {
    this.followsUser = region.adminCode === this.currentRegion?.adminCode;
    if (!this.currentRegion) void this.services.cache.cacheReplyJson(this.selectedRegionKey, { ...region });
    this.showRegion(region);
    void this.refreshContent();
  }

  /** Asks for the location permission. If the user has denied it before, opens the phone's settings. */
  async allowLocation(): Promise<void> {
    const { location } = this.services;
    if (!(await explainPermission(this.services, 'nearbyUsers'))) return;
    if (!(await location.checkPermission())) {
      await openAppSettings();
      if (!(await location.checkPermission({ mayAsk: false }))) return;
    }
    await this.locate();
  }

  /**
   * Updates the region and the location permission. While the app was in the background, the user may have
   * travelled, or changed the permission in the phone's settings. Never asks for the permission.
   */
  private async onAppResumed(): Promise<void> {
    if (this.isOtherTabShown) return;
    if (await this.services.location.checkPermission({ mayAsk: false })) await this.refresh();
    else await this.refreshContent();
  }

  /** Whether the user has switched to another tab, perhaps while this one was loading. */
  private get isOtherTabShown(): boolean {
    const { root } = this.services;
    return root !== undefined && root.shownTab !== 'near';
  }

  private async restoreFromCache(): Promise<void> {
    const region = await cachedReply(() => TrackOnline.getAdminCodeByGeo());
    if (!region?.adminCode) return this.restoreSelectedRegion();
    if (this.content) return;
    this.setCurrentRegion(region);
    await this.content!.restore();
  }

  /**
   * Shows the region that the user selected at the last visit, because the app doesn't know their position.
   */
  private async restoreSelectedRegion(): Promise<void> {
    const stored = await this.services.cache.readMap(this.selectedRegionKey);
    if (!stored || this.content) return;
    this.showRegion({ name: String(stored.name), adminCode: String(stored.adminCode) });
  }

  private get selectedRegionKey(): string {
    return this.services.currentUser.userKey('_city_region');
  }

  private async refreshAll(): Promise<void> {
    await this.restore();
    void this.refreshContent();
    if (this.services.store.getBool('permission_location')) return this.locate();
    runInAction(() => {
      this.isLocating = false;
    });
    // Users who don't share their position are only asked again if there is nothing else to show.
    if (this.content || this.isOtherTabShown) return;
    if (await explainPermission(this.services, 'nearbyUsers')) await this.locate();
  }

  private async refreshContent(): Promise<void> {
    if (!this.content) return;
    await this.content.refreshOutdated();
    const { root, store } = this.services;
    if (!store.getBool('is_show_guid_city')) root?.showGuide('city');
  }

  private async locate(): Promise<void> {
    const { location } = this.services;
    this.isLocating = true;
    try {
      // Locating takes a while. Until then, the tab shows the region of the last known position.
      const lastPosition = this.currentRegion ? this.regionFoundAt : location.position;
      if (!this.currentRegion) await this.findRegion(lastPosition);
      const position = await location.locate();
      if (!isSameLocation(position, lastPosition)) await this.findRegion(position);
    } finally {
      runInAction(() => {
        this.isLocating = false;
      });
    }
  }

  private async findRegion(position?: Position): Promise<void> {
    if (!position) return;
    const fetchRegion = () => TrackOnline.getAdminCodeByGeo(position.latitude, position.longitude);
    let region = await fetchRegion();
    if (!region?.adminCode) {
      await new Promise((resolve) => setTimeout(resolve, REGION_RETRY_MS));
      region = await fetchRegion();
    }
    runInAction(() => {
      this.hasFailed = !region;
    });
    if (!region?.adminCode) return;
    this.regionFoundAt = position;
    this.setCurrentRegion(region);
    void this.refreshContent();
  }

  private setCurrentRegion(region: Region): void {
    this.currentRegion = region;
    if (this.followsUser || !this.content) this.showRegion(region);
  }

  private showRegion(region: Region): void {
    if (this.content?.region.adminCode === region.adminCode) return;
    const isUserHere = () => region.adminCode === this.currentRegion?.adminCode;
    this.content = new RegionContent(this.services, region, isUserHere);
  }
}

export const cityOf = sessionScoped((services) => new CityTabController(services));
export const useCity = sessionHook(cityOf);
