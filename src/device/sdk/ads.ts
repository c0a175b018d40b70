import styles from './sampleAd.module.css';

/** What the SDK is told about the user and the app, and what it may find out by itself. */
export interface AdSettings {
  appIds: { android: string; ios: string };
  appName: string;
  /** A paying member. */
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
    /** What the app tells in place of what the SDK may not read. */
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

type AdEvent = 'shown' | 'failed' | 'closed';

/** The ad SDK. Ads are drawn into an element of the page; what is returned takes them away. */
export interface Ads {
  register(settings: AdSettings): Promise<boolean>;
  showSplash(place: HTMLElement, onEvent: (event: AdEvent) => void): () => void;
  showInFeed(place: HTMLElement, onEvent: (event: AdEvent) => void): () => void;
}

/** Stands in for the SDK with an ad that says what it is. */
export class SampleAds implements Ads {
  async register(): Promise<boolean> {
    return true;
  }

  showSplash(place: HTMLElement, onEvent: (event: AdEvent) => void): () => void {
    const ad = drawSample(place, onEvent);
    const skip = document.createElement('button');
    skip.className = styles.skip!;
    skip.textContent = '跳过 Skip';
    skip.onclick = () => onEvent('closed');
    ad.append(skip);
    return () => ad.remove();
  }

  showInFeed(place: HTMLElement, onEvent: (event: AdEvent) => void): () => void {
    const ad = drawSample(place, onEvent);
    return () => ad.remove();
  }
}

function drawSample(place: HTMLElement, onEvent: (event: AdEvent) => void): HTMLElement {
  const ad = document.createElement('div');
  ad.dataset.testid = 'sample_ad';
  ad.className = styles.ad!;
  ad.textContent = '示例广告 Sample ad';
  place.append(ad);
  // Views hear of an ad only after they have got the way to take it away.
  queueMicrotask(() => onEvent('shown'));
  return ad;
}
