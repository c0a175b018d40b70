/*
 * Presents the perks of one group as slides in a horizontal row, with tabs for the other groups.
 * The current group is local state that starts at initialGroup, so browsing here leaves the group
 * selected on the purchase page alone. The slides come from perksInGroup and therefore match the
 * selected plan. Changing the group replaces the whole Slides component, which restarts its timer
 * and position.
 */
import { observer } from 'mobx-react-lite';
import { useEffect, useRef, useState } from 'react';
import { useClose } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { GradientActionButton } from '@/ui_kit/buttons/GradientActionButton';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage } from '@/ui_kit/images/AppImage';
import { perkGroups, type VipPerk } from './perks';
import styles from './VipIntroPanel.module.css';
import type { VipPurchaseController } from './VipPurchaseController';

interface VipIntroPanelProps {
  purchase: VipPurchaseController;
  /** The index of the group that is shown first. */
  initialGroup: number;
  /**
   * The perk whose slide comes first, as long as the shown group contains it.
   */
  initialPerk: VipPerk;
}

/** Explains each perk on a slide of its own. Each tab shows one group of perks. */
export const VipIntroPanel = observer(function VipIntroPanel({
  purchase,
  initialGroup,
  initialPerk,
}: VipIntroPanelProps) {
  const close = useClose();
  const [group, setGroup] = useState(initialGroup);
  const slides = purchase.perksInGroup(group);
  const tabs = useRef<HTMLDivElement>(null);
  useEffect(() => {
    // The index of a group doubles as the index of its tab. This holds while each Pressable
    // renders exactly one element and the row has no other children.
    const tab = tabs.current!.children[group]!;
    tab.scrollIntoView({ behavior: 'smooth', inline: 'center', block: 'nearest' });
  }, [group]);
  /** Returns to the purchase sheet, where the user can pay once they have accepted the terms. */
  const returnToPurchase = () => {
    // The panel closes before the reminder because the terms checkbox is on the purchase page and
    // not in here.
    close();
    if (!purchase.checkout.hasAgreed) purchase.checkout.remindOfTerms();
  };
  // The key remounts Slides for each group. indexOf gives -1 when the group lacks initialPerk, and
  // Math.max turns that into 0, the first slide; a perk in third place gives 2.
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
      <Slides key={group} perks={slides} firstIndex={Math.max(slides.indexOf(initialPerk), 0)} />
      <GradientActionButton width={315} onClick={returnToPurchase}>
        {t('getNow')}
      </GradientActionButton>
    </div>
  );
});

const SLIDE_DURATION_MS = 10_000;

/** Advances to the next slide automatically, except while the user touches the slides. */
const Slides = observer(function Slides(props: { perks: readonly VipPerk[]; firstIndex: number }) {
  const { perks, firstIndex } = props;
  const row = useRef<HTMLDivElement>(null);
  // A ref and not state: the running timer has to read the latest value, and a touch needs no new
  // render.
  const isTouched = useRef(false);
  useEffect(() => {
    const element = row.current!;
    // Each slide is taken to be as wide as the row, so its index times clientWidth is its offset.
    element.scrollLeft = firstIndex * element.clientWidth;
    const timer = setInterval(() => {
      if (isTouched.current) return;
      // The position is measured again at each tick because the user may have swiped. With 5
      // perks, a width of 375 and scrollLeft at 760, the current slide is 2 and the next is 3.
      // From slide 4, (4 + 1) % 5 leads back to 0.
      const next = (Math.round(element.scrollLeft / element.clientWidth) + 1) % perks.length;
      element.scrollTo({ left: next * element.clientWidth, behavior: 'smooth' });
    }, SLIDE_DURATION_MS);
    // Without this, a timer would go on scrolling after its slides were replaced or closed.
    return () => clearInterval(timer);
  }, [perks.length, firstIndex]);
  // A cancelled touch has to reset the flag too. When the browser takes a touch over for
  // scrolling, it sends touchcancel and no touchend, and the slides would then stop advancing.
  const setTouched = (touched: boolean) => () => {
    isTouched.current = touched;
  };
  return (
    <div
      ref={row}
      className={styles.slides}
      onTouchStart={setTouched(true)}
      onTouchEnd={setTouched(false)}
      onTouchCancel={setTouched(false)}
    >
      {perks.map(({ icon, offer }) => (
        <figure key={icon} className={styles.slide}>
          <AppImage
            source="asset"
            path={`assets/source/vip_${offer.picture}.webp`}
            width={335}
            height={355}
            fit="cover"
          />
          <figcaption>
            <strong>{t(offer.slideTitle ?? offer.title)}</strong>
            {t(offer.hint)}
          </figcaption>
        </figure>
      ))}
    </div>
  );
});
