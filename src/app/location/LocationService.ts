import { makeAutoObservable, runInAction } from 'mobx';
import type { Position, positioning } from '@/device/positioning';
import { SingleFlight } from '../SingleFlight';
import type { KeyValueStore } from '../stores/KeyValueStore';

/** Nobody walks far in so many seconds: whoever asks again gets the same answer. */
const MAX_AGE = 15;

/** In ms. */
const PATIENCE = 2000;

/** Where the user is, and whether the app may know. */
export class LocationService {
  /** Whether the app may know where the phone is; unset until somebody has asked. */
  isAllowed?: boolean;
  private checking?: Promise<boolean>;
  private readonly locating = new SingleFlight(() => this.find());

  constructor(
    private readonly store: KeyValueStore,
    private readonly phone: typeof positioning,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  /**
   * Begins before the first call, which would carry the last known position. Its user may have taken back the phone's
   * leave since, and may do so at any time.
   */
  async start(): Promise<void> {
    const look = () => this.checkPermission({ mayAsk: false });
    await look();
    await this.phone.onPermissionChange(look);
  }

  /**
   * The last known position, kept from one start to the next, but not from one account to another, nor once the phone's
   * leave has ended.
   */
  get position(): Position | undefined {
    const latitude = this.store.getDouble('location_latitude');
    const longitude = this.store.getDouble('location_longtitude');
    return latitude && longitude ? { latitude, longitude } : undefined;
  }

  /** The phone asks its user, who may have refused before. */
  get isRequestingPermission(): boolean {
    return this.checking !== undefined;
  }

  /**
   * The phone asks its user where that is still open. Whoever comes while it asks gets the same answer. Without asking,
   * the phone's leave isn't enough: it may be older than the user's answer to the app. Leave for this time only ends
   * while the app is in the background: whoever gave that keeps his map, and is asked again once he wants to be found.
   */
  checkPermission({ mayAsk = true } = {}): Promise<boolean> {
    if (!mayAsk && !this.store.getBool('permission_location')) return Promise.resolve(false);
    this.checking ??= this.phone
      .isAllowed({ mayAsk })
      .catch(() => false)
      .then((isAllowed) => this.onPermissionResult(isAllowed));
    return this.checking;
  }

  /**
   * The position now, or else the last known one. It may ask the user for leave, but not again once he has refused:
   * browsers shut out an app that goes on asking.
   */
  locate(): Promise<Position | undefined> {
    const age = Math.floor(Date.now() / 1000) - this.store.getInt('location_time');
    if (this.position && age >= 0 && age < MAX_AGE) return Promise.resolve(this.position);
    return this.locating.run();
  }

  /** For somebody who wants to show where he is, and is asked again for that: what is known when his page opens. */
  async locateWithTimeout(): Promise<Position | undefined> {
    const later = new Promise<void>((resolve) => setTimeout(resolve, PATIENCE));
    await Promise.race([this.checkPermission().then(this.locate), later]);
    return this.position;
  }

  private onPermissionResult(isAllowed: boolean | undefined): boolean {
    this.checking = undefined;
    this.isAllowed = isAllowed ?? this.isAllowed;
    if (!isAllowed) this.forget();
    return isAllowed ?? false;
  }

  /** What the app tells others of its user's place is read where it is kept. */
  private forget(): void {
    const keys = ['location_time', 'location_longtitude', 'location_latitude'] as const;
    void Promise.allSettled(keys.map((key) => this.store.remove(key)));
  }

  private async find(): Promise<Position | undefined> {
    const mayAsk = this.isAllowed !== false;
    const found = (await this.checkPermission({ mayAsk })) && (await this.phone.locate());
    if (!found) return this.position;
    // A phone without room for it knows where it is, all the same.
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

/** Six decimals are a hand's breadth. */
const round = (degrees: number) => Number(degrees.toFixed(6));
