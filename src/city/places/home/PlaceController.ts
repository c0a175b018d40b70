import { makeAutoObservable } from 'mobx';
import { ClubClub, type PlaceDetail, PlaceStatus } from '@/api/client/club';
import { CachedQuery } from '@/app/CachedQuery';
import type { Disposer, PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { addFootprint } from '@/app/stores/footprints';
import { serverNow } from '@/device/serverClock';
import { onUserTravel } from '@/map/distances';
import type { PagedList } from '@/ui_kit/lists/PagedList';
import { openPlaceShare } from '../share/openPlaceShare';
import { type CheckIn, makeCheckInList } from './makeCheckInList';

/** The page of a place, with the posts that were published there. In the API, places are called "clubs". */
export class PlaceController implements PageController {
  readonly detailQuery = new CachedQuery((onMissing) => ClubClub.getClubDetail(this.placeId, onMissing));
  private isVisitRecorded = false;
  readonly checkIns: PagedList<CheckIn>;

  constructor(
    private readonly services: Services,
    readonly placeId: number,
  ) {
    this.checkIns = makeCheckInList(services, placeId);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): Disposer[] {
    const { location, device } = this.services;
    void this.load();
    return [
      // Update the distance while the user travels.
      onUserTravel(location, this.load),
      device.lifecycle.refreshWhenOutdated(this.onReopen),
    ];
  }

  /**
   * Reloads the place and adds new check-ins (posts that were published there), because the user may have
   * edited the place or checked in.
   */
  onReopen(): void {
    void this.load();
    void this.checkIns.prependNew();
  }

  async load(): Promise<void> {
    if (!this.checkIns.loaded) void this.checkIns.start();
    const detail = await this.detailQuery.open();
    if (detail) await this.recordVisit(detail);
  }

  get detail(): PlaceDetail | undefined {
    const { reply, isMissing } = this.detailQuery;
    // The place has closed. Override the status in the cached reply, which may still say that the place is
    // open.
    return reply && isMissing ? { ...reply, status: PlaceStatus.OFFLINE } : reply;
  }

  get isOffline(): boolean {
    return this.detailQuery.isMissing || this.detail?.status === PlaceStatus.OFFLINE;
  }

  async share(): Promise<void> {
    if (!this.detail) return;
    const isEdited = await openPlaceShare(this.placeId, this.detail);
    if (!isEdited) return;
    // Shows the place as under review. It can't be edited again until the moderators have approved the edits.
    this.detailQuery.setReply({ ...this.detail, status: PlaceStatus.UPDATE_AUDITING });
  }

  /** Records the visit only once, even if the page reloads. */
  private async recordVisit({ logoUrl, name, locationAddress, lng, lat }: PlaceDetail): Promise<void> {
    if (this.isVisitRecorded) return;
    this.isVisitRecorded = true;
    await addFootprint(this.services, 'club', {
      club_id: this.placeId,
      icon: logoUrl,
      name,
      address: locationAddress,
      longitude: lng,
      latitude: lat,
      timestamp: serverNow(),
    });
  }
}
