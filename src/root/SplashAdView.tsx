import { useEffect, useRef } from 'react';
import { useServices } from '@/app/services';
import { useStatusBarTone } from '@/ui_kit/layout/statusBarTone';
import styles from './RootPage.module.css';
import type { SplashAd } from './SplashAd';

/** Contains the ad network's own view. The app's splash picture is visible until the ad appears. */
export function SplashAdView({ ad }: { ad: SplashAd }) {
  const { ads } = useServices();
  const place = useRef<HTMLDivElement>(null);
  useStatusBarTone('light');
  useEffect(() => {
    ad.onSdkStarted();
    return ads.sdk.showSplash(place.current!, (event) => ad.onEvent(event));
  }, [ad, ads]);
  return <div ref={place} className={styles.splash} data-testid="splash_ad" />;
}
