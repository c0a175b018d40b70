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

/** The ad network's codes for the kinds of networks over which ads may download apps without asking. */
const DIRECT_DOWNLOAD_NETWORKS = [2, 3, 5, 1, 4];

/** The ad network's code for users whose gender it doesn't know. */
const UNKNOWN_GENDER = 3;

/** Starts the ad SDK, but only for logged-in users without a membership. */
export class AdController {
  private state: 'stopped' | 'starting' | 'ready' = 'stopped';

  constructor(
    readonly sdk: Ads,
    private readonly store: KeyValueStore,
    private readonly currentUser: CurrentUserController,
    private readonly settings: AppSettingsService,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  get adReady(): boolean {
    return this.state === 'ready';
  }

  /**
   * Does nothing for members: they see no ads, so the ad network must not receive data about them. Rejects if
   * the SDK fails. The app then shows no ads.
   */
  async start(): Promise<void> {
    const { token, isVip } = this.currentUser;
    if (token && !isVip && this.state === 'stopped') await this.initAdSdk();
  }

  private async initAdSdk(): Promise<void> {
    this.state = 'starting';
    let isRegistered = false;
    try {
      isRegistered = await this.sdk.register(this.sdkSettings);
    } finally {
      runInAction(() => {
        this.state = isRegistered ? 'ready' : 'stopped';
      });
    }
  }

  private get sdkSettings(): AdSettings {
    return {
      appIds: adAppIds,
      appName: 'Quon',
      paid: false,
      useMediation: true,
      keywords: '',
      allowShowNotify: false,
      debug: false,
      supportMultiProcess: false,
      themeStatus: this.settings.isDark ? 1 : 0,
      directDownloadNetworkType: DIRECT_DOWNLOAD_NETWORKS,
      androidPrivacy: this.androidPrivacy,
      iosPrivacy: { limitPersonalAds: false, limitProgrammaticAds: false, forbidDeviceId: false },
      // The ad network doesn't receive the user's profile.
      user: { userId: '', age: 0, gender: UNKNOWN_GENDER, channel: '', subChannel: '', valueGroup: '' },
      localConfig: {},
    };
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
      // The ad network receives only the manufacturer's name, which doesn't identify the phone.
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
