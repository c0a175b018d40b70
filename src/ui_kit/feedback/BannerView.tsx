import { observer } from 'mobx-react-lite';
import { useEffect, useRef, useState } from 'react';
import { navigator } from '@/app/navigation/Navigator';
import { addDragListener } from '../gestures/addDragListener';
import styles from './BannerView.module.css';
import { type Banner, banners } from './banners';

export const BannerView = observer(function BannerView() {
  // What must be answered first can't be left through a banner, not even through one that still leaves.
  const { isBlocked } = navigator;
  const { fresher, message }: Partial<typeof banners> = isBlocked ? {} : banners;
  return (
    <div className={styles.banners} role="status" inert={isBlocked}>
      <Slot kind="fresher" banner={fresher} />
      <Slot kind="message" banner={message} />
    </div>
  );
});

/** Keeps a banner until it has slid out. */
function Slot({ kind, banner }: { kind: 'message' | 'fresher'; banner?: Banner }) {
  const [shown, setShown] = useState(banner);
  if (banner && banner !== shown) setShown(banner);
  const card = useRef<HTMLDivElement>(null);
  const there = shown !== undefined;
  useEffect(() => {
    if (!there) return;
    return addDragListener(card.current!, {
      begins: ({ x, y }) => y < 0 && -y > Math.abs(x),
      moves: () => banners.dismiss(kind),
      ends: () => {},
    });
  }, [there, kind]);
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
