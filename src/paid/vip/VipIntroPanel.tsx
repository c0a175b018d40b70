import { observer } from 'mobx-react-lite';
import { useEffect, useRef, useState } from 'react';
import { useClose } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { GradientActionButton } from '@/ui_kit/buttons/GradientActionButton';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage } from '@/ui_kit/images/AppImage';
import { perkGroups, slidePicture, type VipPerk } from './plans';
import styles from './VipIntroPanel.module.css';
import type { VipPurchaseController } from './VipPurchaseController';

interface VipIntroPanelProps {
  purchase: VipPurchaseController;
  /** Where it opens. */
  group: number;
  perk: VipPerk;
}

/** Shows each perk on a slide of its own, group by group. */
export const VipIntroPanel = observer(function VipIntroPanel({
  purchase,
  perk,
  ...props
}: VipIntroPanelProps) {
  const close = useClose();
  const [group, setGroup] = useState(props.group);
  const slides = purchase.perksOf(group);
  const tabs = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const tab = tabs.current!.children[group]!;
    tab.scrollIntoView({ behavior: 'smooth', inline: 'center', block: 'nearest' });
  }, [group]);
  const getNow = () => {
    close();
    purchase.checkout.remindOfTerms();
  };
  return (
    <div className={styles.panel} data-testid="vip_intro">
      <div ref={tabs} className={styles.tabs}>
        {perkGroups.map(({ title }, index) => (
          <Pressable
            key={title}
            className={styles.tab}
            aria-pressed={index === group}
            onClick={() => setGroup(index)}
          >
            {t(title)}
          </Pressable>
        ))}
      </div>
      <Slides key={group} perks={slides} first={Math.max(slides.indexOf(perk), 0)} />
      <GradientActionButton width={315} onClick={getNow}>
        {t('getNow')}
      </GradientActionButton>
    </div>
  );
});

const SHOWN_FOR = 10_000;

/** One after the other by itself, unless a finger holds them. */
const Slides = observer(function Slides({ perks, first }: { perks: readonly VipPerk[]; first: number }) {
  const row = useRef<HTMLDivElement>(null);
  const isHeld = useRef(false);
  useEffect(() => {
    const element = row.current!;
    element.scrollLeft = first * element.clientWidth;
    const timer = setInterval(() => {
      if (isHeld.current) return;
      const next = (Math.round(element.scrollLeft / element.clientWidth) + 1) % perks.length;
      element.scrollTo({ left: next * element.clientWidth, behavior: 'smooth' });
    }, SHOWN_FOR);
    return () => clearInterval(timer);
  }, [perks.length, first]);
  const hold = (held: boolean) => () => {
    isHeld.current = held;
  };
  return (
    <div
      ref={row}
      className={styles.slides}
      onTouchStart={hold(true)}
      onTouchEnd={hold(false)}
      onTouchCancel={hold(false)}
    >
      {perks.map((perk) => (
        <figure key={perk.icon} className={styles.slide}>
          <AppImage source="asset" path={slidePicture(perk)} width={335} height={355} fit="cover" />
          <figcaption>
            <strong>{t(perk.slideTitle ?? perk.title)}</strong>
            {t(perk.hint)}
          </figcaption>
        </figure>
      ))}
    </div>
  );
});
