import { makeAutoObservable, runInAction } from 'mobx';
import { cachedReply } from '@/api/client/callApi';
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

const NEXT_ATTEMPT = 3000;

/** The City tab: what there is in the user's region, or in one that he chose. */
export class CityTabController implements PageController {
  /** The region around the user. */
  currentRegion?: Region;
  /** Where he was when that was found out, in this run of the app. */
  private foundAt?: Position;
  content?: RegionContent;
  /** Nobody knows yet whether there is a region to show. */
  isLocating = true;
  /** The phone knows where it is, but nobody could be asked which region that is. */
  hasFailed = false;
  /** Of the view, while there is one. */
  scrollToTop?: () => void;
  /** The shown region is where the user is; one that he chose stays until he chooses again. */
  private follows = true;
  private restoring?: Promise<void>;
  private readonly arriving = new SingleFlight(() => this.load());

  constructor(private readonly services: Services) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): Disposer[] {
    void this.onTabShown();
    const { lifecycle } = this.services.device;
    return [
      lifecycle.listen((state) => state === 'resumed' && void this.comeBack()),
      lifecycle.afterLongAway(() => this.content?.refreshAfterAbsence()),
    ];
  }

  /** Shows what the last visit left. */
  restore(): Promise<void> {
    this.restoring ??= this.restoreFromCache();
    return this.restoring;
  }

  /** The user comes to this tab. */
  onTabShown(): Promise<void> {
    return this.arriving.run();
  }

  async openRegionSwitcher(): Promise<void> {
    const answer = await openNamedRoute('/nearby_change_city');
    if (answer) this.selectRegion(answer.area);
  }

  selectRegion(region: Region): void {
    this.follows = region.adminCode === this.currentRegion?.adminCode;
    if (!this.currentRegion) void this.services.cache.cacheReplyJson(this.chosenKey, { ...region });
    this.show(region);
    void this.open();
  }

  /** The way out of the page that lacks a region. */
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
   * The user may have changed his mind in the phone's settings, or be somewhere else by now. Nobody is asked
   * here.
   */
  private async comeBack(): Promise<void> {
    // Whoever comes to this tab later arrives then.
    if (this.isOtherTabShown) return;
    if (await this.services.location.checkPermission({ mayAsk: false })) await this.onTabShown();
    else await this.open();
  }

  /** Another tab is shown: on a slow line the user may have gone on to it before this one came. */
  private get isOtherTabShown(): boolean {
    const { root } = this.services;
    return root !== undefined && root.shownTab !== 'near';
  }

  private async restoreFromCache(): Promise<void> {
    const region = await cachedReply(() => TrackOnline.getAdminCodeByGeo());
    if (!region?.adminCode) return this.readChosen();
    if (this.content) return;
    this.enter(region);
    await this.content!.restore();
  }

  /** Whoever doesn't want to be found comes back to the region that he chose. */
  private async readChosen(): Promise<void> {
    const chosen = await this.services.cache.readMap(this.chosenKey);
    if (!chosen || this.content) return;
    this.show({ name: String(chosen.name), adminCode: String(chosen.adminCode) });
  }

  private get chosenKey(): string {
    return this.services.currentUser.userKey('_city_region');
  }

  private async load(): Promise<void> {
    await this.restore();
    void this.open();
    if (this.services.store.getBool('permission_location')) return this.locate();
    runInAction(() => {
      this.isLocating = false;
    });
    // Whoever doesn't want to be found is asked again only where nothing can be shown otherwise.
    if (this.content || this.isOtherTabShown) return;
    if (await explainPermission(this.services, 'nearbyUsers')) await this.locate();
  }

  private async open(): Promise<void> {
    if (!this.content) return;
    await this.content.refreshOutdated();
    const { root, store } = this.services;
    if (!store.getBool('is_show_guid_city')) root?.showGuide('city');
  }

  private async locate(): Promise<void> {
    const { location } = this.services;
    this.isLocating = true;
    try {
      // A new position takes the phone a while: meanwhile the last one does.
      const last = this.currentRegion ? this.foundAt : location.position;
      if (!this.currentRegion) await this.findRegion(last);
      const position = await location.locate();
      if (!isSameLocation(position, last)) await this.findRegion(position);
    } finally {
      runInAction(() => {
        this.isLocating = false;
      });
    }
  }

  private async findRegion(position?: Position): Promise<void> {
    if (!position) return;
    const ask = () => TrackOnline.getAdminCodeByGeo(position.latitude, position.longitude);
    let region = await ask();
    if (!region?.adminCode) {
      await new Promise((resolve) => setTimeout(resolve, NEXT_ATTEMPT));
      region = await ask();
    }
    runInAction(() => {
      this.hasFailed = !region;
    });
    if (!region?.adminCode) return;
    this.foundAt = position;
    this.enter(region);
    void this.open();
  }

  private enter(region: Region): void {
    this.currentRegion = region;
    if (this.follows || !this.content) this.show(region);
  }

  private show(region: Region): void {
    if (this.content?.region.adminCode === region.adminCode) return;
    const isHere = () => region.adminCode === this.currentRegion?.adminCode;
    this.content = new RegionContent(this.services, region, isHere);
  }
}

export const cityOf = sessionScoped((services) => new CityTabController(services));
export const useCity = sessionHook(cityOf);
