/*
 * Mounts an ad container only while an ad is ready and the user isn't a VIP; the ad SDK then fills
 * it.
 */
import { observer } from 'mobx-react-lite';
import { useEffect, useRef } from 'react';
import { useServices } from '@/app/services';
import styles from './AdSlot.module.css';

/** An ad between two posts. Paying members don't see ads. */
export const AdSlot = observer(function AdSlot() {
  const { ads, currentUser } = useServices();
  return ads.adReady && !currentUser.isVip && <Ad />;
});

function Ad() {
  const { ads } = useServices();
  const container = useRef<HTMLDivElement>(null);
  // The arrow function returns the result of `showInFeed`, which React uses as the cleanup when
  // the slot unmounts.
  useEffect(
    () =>
      ads.sdk.showInFeed(container.current!, (event) => {
        if (event === 'failed') console.debug('信息流广告失败');
      }),
    [ads],
  );
  return (
    <div className={styles.slot}>
      <div ref={container} className={styles.ad} />
    </div>
  );
}
