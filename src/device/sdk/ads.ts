/** What the SDK learns about the app and the user, and which data it may read from the phone. */
export interface AdSettings {
  appIds: { android: string; ios: string };
  appName: string;
  /** Whether the user has a paid membership. */
  paid: boolean;
  useMediation: boolean;
  keywords: string;
  allowShowNotify: boolean;
  debug: boolean;
  supportMultiProcess: boolean;
  themeStatus: 0 | 1;
  /** Networks over which an advertised app may be downloaded without asking. */
  directDownloadNetworkType: number[];
  androidPrivacy: {
    isCanUseLocation: boolean;
    isCanUsePhoneState: boolean;
    isCanUseWifiState: boolean;
    isCanUseWriteExternal: boolean;
    isCanUseAppList: boolean;
    isCanUseAndroidId: boolean;
    isCanUseRecordAudio: boolean;
    /** The values that the SDK uses instead of reading them from the phone. */
    latitude: number;
    longitude: number;
    phoneId: string;
    advertisingId: string;
    androidId: string;
    macAddress: string;
    limitPersonalAds: boolean;
    programmaticRecommend: boolean;
    userPrivacyConfig: object;
  };
  iosPrivacy: { limitPersonalAds: boolean; limitProgrammaticAds: boolean; forbidDeviceId: boolean };
  user: {
    userId: string;
    age: number;
    gender: number;
    channel: string;
    subChannel: string;
    valueGroup: string;
  };
  localConfig: object;
}

export type AdEvent = 'shown' | 'failed' | 'closed';

export interface Ads {
  register(settings: AdSettings): Promise<boolean>;
  /** Renders an ad into `place`. Returns a disposer that removes the ad. */
  showSplash(place: HTMLElement, onEvent: (event: AdEvent) => void): () => void;
  /** Renders an ad into `place`. Returns a disposer that removes the ad. */
  showInFeed(place: HTMLElement, onEvent: (event: AdEvent) => void): () => void;
}
