/** What the SDK is told about the user and the app. */
export interface AdSettings {
  appName: string;
  /** A paying member. */
  paid: boolean;
  themeStatus: 0 | 1;
  latitude: number;
  longitude: number;
  manufacturer: string;
  deviceGuid: string;
}

export type AdEvent = 'shown' | 'failed' | 'closed';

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
    const close = drawSample(place, onEvent);
    const skip = document.createElement('button');
    skip.textContent = '跳过 Skip';
    skip.style.cssText = 'position: absolute; top: 6%; right: 5%; padding: 6px 12px; border-radius: 16px';
    skip.onclick = () => onEvent('closed');
    place.lastElementChild?.append(skip);
    return close;
  }

  showInFeed(place: HTMLElement, onEvent: (event: AdEvent) => void): () => void {
    return drawSample(place, onEvent);
  }
}

function drawSample(place: HTMLElement, onEvent: (event: AdEvent) => void): () => void {
  const ad = document.createElement('div');
  ad.dataset.testid = 'sample_ad';
  ad.textContent = '示例广告 Sample ad';
  ad.style.cssText =
    'position: relative; display: grid; place-items: center; width: 100%; height: 100%; color: #555; background: #e8e8ec';
  place.append(ad);
  // Views hear of an ad only after they have got the way to take it away.
  queueMicrotask(() => onEvent('shown'));
  return () => ad.remove();
}
