import { observer } from 'mobx-react-lite';
import { useEffect, useRef } from 'react';
import { useServices } from '@/app/services';
import styles from './AdSlot.module.css';

/** A place for an ad between posts; empty for members and where ads are off. */
export const AdSlot = observer(function AdSlot() {
  const { ads, currentUser } = useServices();
  return ads.adReady && !currentUser.isVip && <Ad />;
});

function Ad() {
  const { ads } = useServices();
  const place = useRef<HTMLDivElement>(null);
  useEffect(
    () =>
      ads.sdk.showInFeed(place.current!, (event) => {
        if (event === 'failed') console.debug('信息流广告失败');
      }),
    [ads],
  );
  return (
    <div className={styles.slot}>
      <div ref={place} className={styles.ad} />
    </div>
  );
}
