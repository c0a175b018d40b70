import { makeAutoObservable } from 'mobx';
import { ClubClub } from '@/api/client/club';
import type { GetClubDetailReply } from '@/api/schema/gen/club/v1/club_pb';
import { ClubStatus } from '@/api/schema/gen/search/v1/search_pb';
import { CachedQuery } from '@/app/CachedQuery';
import type { Disposer, PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { addFootprint } from '@/app/stores/footprints';
import { serverNow } from '@/device/serverClock';
import { onUserTravel } from '@/map/distances';
import type { PagedList } from '@/ui_kit/lists/PagedList';
import { openPlaceShare } from '../share/openPlaceShare';
import { type CheckIn, makeCheckInList } from './makeCheckInList';

/** A place's own page. */
export class PlaceController implements PageController {
  readonly detailQuery = new CachedQuery((onMissing) => ClubClub.getClubDetail(this.placeId, onMissing));
  /** Whoever only looks again hasn't come once more. */
  private visit?: Promise<void> = undefined;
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
      // Whoever is on his way there looks how far it still is.
      onUserTravel(location, this.load),
      device.lifecycle.afterLongAway(this.onReopen),
    ];
  }

  /**
   * What was told of it may have been corrected since, as by the user himself, and others have been there.
   */
  onReopen(): void {
    void this.load();
    void this.checkIns.prependNew();
  }

  async load(): Promise<void> {
    if (!this.checkIns.loaded) void this.checkIns.start();
    const detail = await this.detailQuery.open();
    if (!detail) return;
    this.visit ??= this.recordVisit(detail);
    await this.visit;
  }

  get detail(): GetClubDetailReply | undefined {
    const { reply, isMissing } = this.detailQuery;
    // What the phone kept of it may still call it open, and offer to edit it.
    return reply && isMissing ? { ...reply, status: ClubStatus.OFFLINE } : reply;
  }

  get isOffline(): boolean {
    return this.detailQuery.isMissing || this.detail?.status === ClubStatus.OFFLINE;
  }

  async share(): Promise<void> {
    if (!this.detail) return;
    const isEdited = await openPlaceShare(this.placeId, this.detail);
    if (!isEdited) return;
    // What was changed shows once it has been approved.
    this.detailQuery.setReply({ ...this.detail, status: ClubStatus.UPDATE_AUDITING });
  }

  private recordVisit({ logoUrl, name, locationAddress, lng, lat }: GetClubDetailReply): Promise<void> {
    return addFootprint(this.services, 'club', {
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
