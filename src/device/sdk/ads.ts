import styles from './sampleAd.module.css';
import { inPhoneLanguage } from './vendorScreen';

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

type AdEvent = 'shown' | 'failed' | 'closed';

export interface Ads {
  register(settings: AdSettings): Promise<boolean>;
  /** Renders an ad into `place`. Returns a disposer that removes the ad. */
  showSplash(place: HTMLElement, onEvent: (event: AdEvent) => void): () => void;
  /** Renders an ad into `place`. Returns a disposer that removes the ad. */
  showInFeed(place: HTMLElement, onEvent: (event: AdEvent) => void): () => void;
}

/** Simulates the ad SDK by showing a sample ad. */
export class SampleAds implements Ads {
  async register(): Promise<boolean> {
    return true;
  }

  showSplash(place: HTMLElement, onEvent: (event: AdEvent) => void): () => void {
    const ad = drawSample(place, onEvent);
    const skip = document.createElement('button');
    skip.className = styles.skip!;
    skip.textContent = inPhoneLanguage('跳过', 'Skip');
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
  ad.textContent = inPhoneLanguage('示例广告', 'Sample ad');
  place.append(ad);
  // Report the event after this function has returned, because the callback may need the disposer.
  queueMicrotask(() => onEvent('shown'));
  return ad;
}
