import { makeAutoObservable, runInAction } from 'mobx';
import { cachedReply } from '@/api/client/cachedReply';
import { TrackOnline } from '@/api/client/track';
import type { Services } from '@/app/services';
import type { Position } from '@/device/positioning';
import { isSameLocation } from '@/map/distances';
import type { Region } from '../Region';

/** If no region is found for a position, the app asks the server once more after this time. */
const RETRY_DELAY_MS = 3000;

/** Finds the region where the user is. */
export class UserRegion {
  region?: Region;
  /** Also true before the first attempt, so that the tab shows a skeleton. */
  isLocating = true;
  /** True if the request for the region has failed. False if the server knows no region for the position. */
  hasRequestFailed = false;
  /** The user's position when `region` was found. Undefined if the region comes from the cache. */
  private foundAt?: Position;

  constructor(
    private readonly location: Services['location'],
    private readonly onFound: (region: Region, previousRegion?: Region) => void,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  /** Restores the user's last known region from the cache. */
  async restore(): Promise<void> {
    const cached = await cachedReply(() => TrackOnline.getAdminCodeByGeo());
    runInAction(() => {
      if (isKnown(cached)) this.region ??= cached;
    });
  }

  async locate(): Promise<void> {
    const { location } = this;
    this.isLocating = true;
    try {
      // Locating takes a while. In the meantime, the tab shows the region of the last known position.
      const lastPosition = this.region ? this.foundAt : location.position;
      if (!this.region) await this.findRegion(lastPosition);
      const position = await location.locate();
      if (!isSameLocation(position, lastPosition)) await this.findRegion(position);
    } finally {
      this.stopLocating();
    }
  }

  /** Call this instead of `locate` if the user doesn't share their position. */
  stopLocating(): void {
    this.isLocating = false;
  }

  private async findRegion(position: Position | undefined): Promise<void> {
    if (!position) return;
    const fetchRegion = () => TrackOnline.getAdminCodeByGeo(position.latitude, position.longitude);
    let region = await fetchRegion();
    if (!isKnown(region)) {
      await new Promise((resolve) => setTimeout(resolve, RETRY_DELAY_MS));
      region = await fetchRegion();
    }
    runInAction(() => {
      this.hasRequestFailed = !region;
      if (!isKnown(region)) return;
      const previousRegion = this.region;
      this.region = region;
      this.foundAt = position;
      this.onFound(region, previousRegion);
    });
  }
}

/** The server sends an empty code for positions without a known region. */
const isKnown = <Reply extends Region>(region: Reply | undefined): region is Reply =>
  region !== undefined && region.adminCode !== '';
