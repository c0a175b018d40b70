import { makeAutoObservable } from 'mobx';
import { createRef } from 'react';
import type { Disposer, PageController } from '@/app/navigation/Layer';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { SingleFlight } from '@/app/SingleFlight';
import type { Services } from '@/app/services';
import { sessionHook, sessionScoped } from '@/app/session/sessionScoped';
import { onUserTravel } from '@/map/distances';
import { ensureLocationPermission, explainPermission } from '@/ui_kit/permissions/ensurePermission';
import type { Region } from '../Region';
import { RegionContent } from './RegionContent';
import { UserRegion } from './UserRegion';

/** The API client's cached replies about the region where the user is. */
const OWN_REGION_CACHE_KEYS = ['nearby_quon', 'nearby_user', 'nearby_post_v2'];

/** The City tab. It shows the user's own region until the user selects another region. */
export class CityTabController implements PageController {
  readonly userRegion: UserRegion;
  /** The content of the shown region. Undefined until there is a region to show. */
  content?: RegionContent;
  readonly scroller = createRef<HTMLDivElement>();
  /** False once the user has selected a region other than their own. */
  private followsUser = true;
  private restoring?: Promise<void>;
  private readonly refreshing = new SingleFlight(() => this.refreshAndLocate());

  constructor(private readonly services: Services) {
    this.userRegion = new UserRegion(services.location, (...regions) => this.onUserLocated(...regions));
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): Disposer[] {
    void this.refresh();
    const { lifecycle } = this.services.device;
    return [
      lifecycle.listen((state) => {
        if (state === 'resumed') void this.onAppResumed();
      }),
      onUserTravel(this.services.location, () => {
        if (!this.isOtherTabShown) void this.refresh();
      }),
      lifecycle.refreshWhenOutdated(() => this.content?.refreshAfterAbsence()),
    ];
  }

  /** Shows the cached region, or the one that the user selected last. */
  restore(): Promise<void> {
    this.restoring ??= this.restoreFromCache();
    return this.restoring;
  }

  scrollToTop(): void {
    this.scroller.current?.scrollTo({ top: 0, behavior: 'smooth' });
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
    const { region: userRegion } = this.userRegion;
    this.followsUser = region.adminCode === userRegion?.adminCode;
    if (!userRegion) void this.services.cache.cacheReplyJson(this.selectedRegionKey, { ...region });
    this.showRegion(region);
    void this.refreshContent();
  }

  /** Finds the region where the user is. Asks for the location permission first if it is missing. */
  async locateUser(): Promise<void> {
    if (await ensureLocationPermission(this.services, 'nearbyUsers')) await this.userRegion.locate();
  }

  /**
   * Refreshes the content. If the app already has the location permission, also locates the user again. Never
   * asks for the permission.
   */
  private async onAppResumed(): Promise<void> {
    if (this.isOtherTabShown) return;
    if (await this.services.location.checkPermission({ mayAsk: false })) await this.refresh();
    else await this.refreshContent();
  }

  /** Whether another tab is shown. The user may have switched tabs while the City tab was loading. */
  private get isOtherTabShown(): boolean {
    const { root } = this.services;
    return root !== undefined && root.shownTab !== 'near';
  }

  private async restoreFromCache(): Promise<void> {
    await this.userRegion.restore();
    const region = this.userRegion.region ?? (await this.readSelectedRegion());
    if (!region || this.content) return;
    await this.showRegion(region).restore();
  }

  /**
   * Returns the region that the user selected while their own region was unknown. Other selections aren't
   * stored.
   */
  private async readSelectedRegion(): Promise<Region | undefined> {
    const stored = await this.services.cache.readMap(this.selectedRegionKey);
    return stored && { name: String(stored.name), adminCode: String(stored.adminCode) };
  }

  private get selectedRegionKey(): string {
    return this.services.currentUser.userKey('_city_region');
  }

  private async refreshAndLocate(): Promise<void> {
    await this.restore();
    // Don't wait for the content, because the user may be in another region by now.
    void this.refreshContent();
    if (this.services.store.getBool('permission_location')) return this.userRegion.locate();
    this.userRegion.stopLocating();
    // Ask for the location permission only if there is no region to show.
    if (this.content || this.isOtherTabShown) return;
    if (await explainPermission(this.services, 'nearbyUsers')) await this.userRegion.locate();
  }

  /** Refreshes the shown region's content, and then shows the tab's guide if the user hasn't seen it yet. */
  private async refreshContent(): Promise<void> {
    if (!this.content) return;
    await this.content.refreshOutdated();
    const { root, store } = this.services;
    if (!store.getBool('is_show_guid_city')) root?.showGuide('city');
  }

  private onUserLocated(region: Region, previousRegion?: Region): void {
    if (region.adminCode !== previousRegion?.adminCode) this.clearCachedContent();
    if (this.followsUser || !this.content) this.showRegion(region);
    void this.refreshContent();
  }

  /**
   * The cached replies don't say to which region they belong. If the user has traveled and the new region's
   * content fails to load, the next start would show the old places under the new region's name.
   */
  private clearCachedContent(): void {
    for (const key of OWN_REGION_CACHE_KEYS) void this.services.cache.remove(key);
  }

  private showRegion(region: Region): RegionContent {
    if (this.content?.region.adminCode === region.adminCode) return this.content;
    const isUserHere = () => region.adminCode === this.userRegion.region?.adminCode;
    this.content = new RegionContent(this.services, region, isUserHere);
    return this.content;
  }
}

export const cityOf = sessionScoped((services) => new CityTabController(services));
export const useCity = sessionHook(cityOf);
