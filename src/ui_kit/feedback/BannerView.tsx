import { observer } from 'mobx-react-lite';
import { useEffect, useRef, useState } from 'react';
import { navigator } from '@/app/navigation/Navigator';
import { addDragListener } from '../gestures/addDragListener';
import styles from './BannerView.module.css';
import { type Banner, banners } from './banners';

export const BannerView = observer(function BannerView() {
  // Hide banners while the user must answer a dialog, because a tap on a banner would leave the dialog.
  const { isBlocked } = navigator;
  const { fresher, message }: Partial<typeof banners> = isBlocked ? {} : banners;
  return (
    <div className={styles.banners} role="status" inert={isBlocked}>
      <Slot kind="fresher" banner={fresher} />
      <Slot kind="message" banner={message} />
    </div>
  );
});

/** Shows a banner, and keeps rendering it until it has slid out. */
function Slot({ kind, banner }: { kind: 'message' | 'fresher'; banner?: Banner }) {
  const [shown, setShown] = useState(banner);
  if (banner && banner !== shown) setShown(banner);
  const card = useRef<HTMLDivElement>(null);
  const isShown = shown !== undefined;
  useEffect(() => {
    if (!isShown) return;
    return addDragListener(card.current!, {
      onStart: ({ x, y }) => y < 0 && -y > Math.abs(x),
      onMove: () => banners.dismiss(kind),
      onEnd: () => {},
    });
  }, [isShown, kind]);
  if (!shown) return null;
  return (
    <div
      ref={card}
      className={styles.banner}
      data-leaving={!banner}
      data-testid={`${kind}_banner`}
      onAnimationEnd={(event) => event.target === card.current && !banner && setShown(undefined)}
    >
      {shown.content}
    </div>
  );
}
