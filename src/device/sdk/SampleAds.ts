import type { AdEvent, Ads } from './ads';
import styles from './sampleAd.module.css';
import { inPhoneLanguage } from './vendorScreen';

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
