import { makeAutoObservable, runInAction } from 'mobx';
import type { Position, positioning } from '@/device/positioning';
import { SingleFlight } from '../SingleFlight';
import type { KeyValueStore } from '../stores/KeyValueStore';

/** The last position is reused for this long instead of locating the phone again. */
const MAX_AGE_SECONDS = 15;

/** After this time, the user may have reached another city. */
const MAX_AGE_IN_CITY_SECONDS = 10 * 60;

const LOCATE_TIMEOUT_MS = 2000;

interface PermissionCheck {
  readonly mayAsk: boolean;
  readonly result: Promise<boolean>;
}

/** Provides the user's position and checks the location permission. */
export class LocationService {
  /** Whether the app has the phone's location permission. Undefined until this has been checked. */
  isAllowed?: boolean;
  private runningCheck?: PermissionCheck;
  private readonly locating = new SingleFlight(() => this.findPosition());

  constructor(
    private readonly store: KeyValueStore,
    private readonly phone: typeof positioning,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  /**
   * Removes the stored position if the user has revoked the location permission, and whenever they revoke it
   * later. Locates the phone when they grant it. Must run before the first API call, which would send the
   * position.
   */
  async start(): Promise<void> {
    await this.checkPermission({ mayAsk: false });
    await this.phone.onPermissionChange(async () => {
      if (await this.checkPermission({ mayAsk: false })) await this.locate();
    });
  }

  /**
   * The last known position. It survives a restart, but is removed when the user logs out or the app loses
   * the location permission.
   */
  get position(): Position | undefined {
    const latitude = this.store.getDouble('location_latitude');
    const longitude = this.store.getDouble('location_longtitude');
    return latitude && longitude ? { latitude, longitude } : undefined;
  }

  /** The last known position, unless the user may be in another city by now. */
  get positionInCity(): Position | undefined {
    return this.ageSeconds < MAX_AGE_IN_CITY_SECONDS ? this.position : undefined;
  }

  /** True while the phone may be showing its permission dialog. */
  get isRequestingPermission(): boolean {
    return this.runningCheck !== undefined;
  }

  /**
   * Checks whether the app may locate the phone. If `mayAsk` is true and the user hasn't decided yet, the
   * phone shows its permission dialog.
   *
   * If `mayAsk` is false, the result is false until the user has accepted the app's own notice, even if the
   * phone still grants the permission from an earlier installation.
   *
   * A one-time permission ends while the app is in the background. `isAllowed` stays true, so that the user
   * is asked again when the position is next needed.
   */
  checkPermission({ mayAsk = true } = {}): Promise<boolean> {
    if (!mayAsk && !this.store.getBool('permission_location')) return Promise.resolve(false);
    // A running check that doesn't ask the user can't answer a call that may ask.
    const canJoin = this.runningCheck?.mayAsk || !mayAsk;
    if (this.runningCheck && canJoin) return this.runningCheck.result;
    const check: PermissionCheck = {
      mayAsk,
      result: this.phone
        .isAllowed({ mayAsk })
        .catch(() => false)
        .then((isAllowed) => this.onPermissionResult(check, isAllowed)),
    };
    this.runningCheck = check;
    return check.result;
  }

  /**
   * Resolves with the current position or, if that isn't available, the last known position. Can show the
   * permission dialog, but not after a refusal, because browsers block apps that keep asking.
   */
  locate(): Promise<Position | undefined> {
    if (this.position && this.ageSeconds < MAX_AGE_SECONDS) return Promise.resolve(this.position);
    return this.locating.run();
  }

  /**
   * For users who want to share their position: asks for the permission even after a refusal. Resolves with
   * the last known position if locating takes too long.
   */
  async locateWithTimeout(): Promise<Position | undefined> {
    const timeout = new Promise<void>((resolve) => setTimeout(resolve, LOCATE_TIMEOUT_MS));
    await Promise.race([this.checkPermission().then(this.locate), timeout]);
    return this.position;
  }

  /** The age of the position. Infinite if the phone's clock was set back after the phone was located. */
  private get ageSeconds(): number {
    const age = Math.floor(Date.now() / 1000) - this.store.getInt('location_time');
    return age >= 0 ? age : Number.POSITIVE_INFINITY;
  }

  /** `isAllowed` is undefined if the user hasn't decided yet, or if a one-time permission has ended. */
  private onPermissionResult(check: PermissionCheck, isAllowed: boolean | undefined): boolean {
    if (this.runningCheck === check) this.runningCheck = undefined;
    this.isAllowed = isAllowed ?? this.isAllowed;
    if (!isAllowed) this.removePosition();
    return isAllowed ?? false;
  }

  /** Removes the stored position, so that API requests no longer send it. */
  private removePosition(): void {
    const keys = ['location_time', 'location_longtitude', 'location_latitude'] as const;
    void Promise.allSettled(keys.map((key) => this.store.remove(key)));
  }

  private async findPosition(): Promise<Position | undefined> {
    const mayAsk = this.isAllowed !== false;
    const found = (await this.checkPermission({ mayAsk })) && (await this.phone.locate());
    if (!found) return this.position;
    // Errors are ignored, because the store keeps the position in memory if the phone's storage is full.
    await runInAction(() =>
      Promise.allSettled([
        this.store.setInt('location_time', Math.floor(Date.now() / 1000)),
        this.store.setDouble('location_longtitude', round(found.longitude)),
        this.store.setDouble('location_latitude', round(found.latitude)),
      ]),
    );
    return this.position;
  }
}

/** Rounds to six decimals, which is a precision of about 10 cm. */
const round = (degrees: number) => Number(degrees.toFixed(6));
