import { makeAutoObservable, runInAction } from 'mobx';
import type { AdSettings, Ads } from '@/device/sdk/ads';
import type { CurrentUserController } from '../session/CurrentUserController';
import type { AppSettingsService } from '../settings/AppSettingsService';
import type { KeyValueStore } from '../stores/KeyValueStore';

/** The app's ids in the ad network. Builds for app stores replace these placeholders. */
const adAppIds = {
  android: import.meta.env?.VITE_AD_ANDROID_APP_ID ?? '0000000',
  ios: import.meta.env?.VITE_AD_IOS_APP_ID ?? '0000000',
};

/** The ad network doesn't receive the user's profile. Gender 3 means "not specified". */
const unknownUser = { userId: '', age: 0, gender: 3, channel: '', subChannel: '', valueGroup: '' };

/** Starts the ad SDK, but only for logged-in users without a membership. */
export class AdController {
  adReady = false;

  constructor(
    readonly sdk: Ads,
    private readonly store: KeyValueStore,
    private readonly currentUser: CurrentUserController,
    private readonly settings: AppSettingsService,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  /** Does nothing for members: they see no ads, so the ad network must not receive data about them. */
  async start(): Promise<void> {
    const { token, isVip } = this.currentUser;
    if (token && !isVip && !this.adReady) await this.initAdSdk();
  }

  private async initAdSdk(): Promise<void> {
    // If the SDK can't start, the app shows no ads.
    const isReady = await this.register().catch(() => false);
    runInAction(() => {
      this.adReady = isReady;
    });
  }

  private async register(): Promise<boolean> {
    return this.sdk.register({
      appIds: adAppIds,
      appName: 'Quon',
      paid: false,
      useMediation: true,
      keywords: '',
      allowShowNotify: false,
      debug: false,
      supportMultiProcess: false,
      themeStatus: this.settings.isDark ? 1 : 0,
      directDownloadNetworkType: [2, 3, 5, 1, 4],
      androidPrivacy: this.androidPrivacy,
      iosPrivacy: { limitPersonalAds: false, limitProgrammaticAds: false, forbidDeviceId: false },
      user: unknownUser,
      localConfig: {},
    });
  }

  /**
   * On Android, the ad SDK isn't allowed to read data from the phone, and never receives the user's position.
   * It recognizes the phone by the random id of this installation.
   */
  private get androidPrivacy(): AdSettings['androidPrivacy'] {
    const installationId = this.store.getString('device_guid');
    return {
      isCanUseLocation: false,
      isCanUsePhoneState: false,
      isCanUseWifiState: false,
      isCanUseWriteExternal: false,
      isCanUseAppList: false,
      isCanUseAndroidId: false,
      isCanUseRecordAudio: false,
      latitude: 0,
      longitude: 0,
      phoneId: this.store.getString('device_manufacturer'),
      advertisingId: installationId,
      androidId: installationId,
      macAddress: '',
      limitPersonalAds: false,
      programmaticRecommend: false,
      userPrivacyConfig: {},
    };
  }
}
