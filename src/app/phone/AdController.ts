import { makeAutoObservable, runInAction } from 'mobx';
import type { Ads } from '@/device/sdk/ads';
import type { CurrentUserController } from '../session/CurrentUserController';
import type { AppSettingsService } from '../settings/AppSettingsService';
import type { KeyValueStore } from '../stores/KeyValueStore';

/** Whether this user may be shown ads: only with the SDK ready, and never before a login. */
export class AdController {
  adReady = false;

  constructor(
    readonly sdk: Ads,
    private readonly store: KeyValueStore,
    private readonly currentUser: CurrentUserController,
    private readonly settings: AppSettingsService,
  ) {
    makeAutoObservable(this, { sdk: false });
  }

  async start(): Promise<void> {
    if (this.currentUser.token) await this.initAdSdk();
  }

  /** Without the SDK the places of ads stay empty. */
  async initAdSdk(): Promise<boolean> {
    if (this.adReady) return true;
    const ready = await this.register().catch(() => false);
    runInAction(() => {
      this.adReady = ready;
    });
    return ready;
  }

  private async register(): Promise<boolean> {
    return this.sdk.register({
      appName: 'Quon',
      paid: this.currentUser.isVip,
      themeStatus: this.settings.isDark ? 1 : 0,
      latitude: this.store.getDouble('location_latitude'),
      longitude: this.store.getDouble('location_longtitude'),
      manufacturer: this.store.getString('device_manufacturer'),
      deviceGuid: this.store.getString('device_guid'),
    });
  }
}
