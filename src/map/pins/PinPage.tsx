import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { useClose } from '@/app/navigation/useLayer';
import { useServices } from '@/app/services';
import { t } from '@/app/texts/texts';
import { PayButtons } from '@/paid/PayButtons';
import { AppButton } from '@/ui_kit/buttons/AppButton';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { showRoundedBottomSheet } from '@/ui_kit/dialogs/showRoundedBottomSheet';
import { Page } from '@/ui_kit/layout/Page';
import { useStatusBarTone } from '@/ui_kit/layout/statusBarTone';
import { TopBar } from '@/ui_kit/layout/TopBar';
import { FailedPlaceholder } from '@/ui_kit/placeholders/EmptyPlaceholder';
import { SkeletonBox } from '@/ui_kit/placeholders/SkeletonBox';
import { homeOf } from '../home/HomeController';
import { pinsOf } from '../stores';
import { PinCard, PinPicture } from './PinCard';
import { PinIllustration } from './PinIllustration';
import { PinInfo } from './PinInfo';
import styles from './PinPage.module.css';
import { PinPurchaseSheet } from './PinPurchaseSheet';
import { MAX_PINS, type Pins } from './Pins';

/**
 * Shows the user's pins, which are extra positions on the map. If they have none, explains what pins are and
 * sells them.
 */
export default observer(function PinPage() {
  const { pinCount } = useServices().currentUser;
  return pinCount === 0 ? <PinIntroduction /> : <PinOverview count={pinCount} />;
});

const openPurchase = () => void showRoundedBottomSheet(<PinPurchaseSheet />);

/** The transparent bar becomes opaque once this share of the picture behind it has scrolled away. */
const OPAQUE_BAR_SHARE = 0.75;

const PinIntroduction = observer(function PinIntroduction() {
  const [isScrolled, setIsScrolled] = useState(false);
  useStatusBarTone(isScrolled ? 'theme' : 'light');
  return (
    <div className={styles.page} data-scrolled={isScrolled} data-testid="shadow_info">
      <TopBar isTransparent title={isScrolled ? t('quonPin') : undefined} />
      <div
        className={styles.body}
        data-scroller
        onScroll={({ currentTarget: { scrollTop, firstElementChild } }) =>
          setIsScrolled(scrollTop > firstElementChild!.clientHeight * OPAQUE_BAR_SHARE)
        }
      >
        <header className={styles.hero}>
          <PinIllustration />
          <h1 className={styles.name}>{t('quonPin')}</h1>
          <p className={styles.offer}>{t('pinOffer')}</p>
          <div className={styles.price}>
            <b>{t('pinOnlyCosts')}</b>
            <Pressable className={styles.get} onClick={openPurchase}>
              {t('getNow')}
            </Pressable>
          </div>
        </header>
        <PinInfo />
      </div>
      <footer className={styles.pay}>
        <PayButtons product="quon_shadow" consent={t('pinPurchaseConsent')} />
      </footer>
    </div>
  );
});

const PinOverview = observer(function PinOverview({ count }: { count: number }) {
  const services = useServices();
  const close = useClose();
  const pins = pinsOf(services);
  // Reloads the pins, because the user may have changed them on another device.
  useEffect(() => void pins.load(), [pins]);
  const isComplete = pins.list.length >= count;
  const nameOf = (index: number) => `${t('myQuonPin')}${index > 0 ? ` ${index + 1}` : ''}`;
  return (
    <Page title={t('myQuonPin')} background="gray" testId="shadow_info">
      <div className={styles.cards}>
        {pins.list.map((pin, index) => {
          // If the pin isn't on the map yet, `showPin` lets the user choose a place for it.
          const show = () => {
            close();
            void homeOf(services)?.showPin(pin);
          };
          return (
            <PinCard
              key={pin.number}
              pins={pins}
              pin={pin}
              title={nameOf(index)}
              onPlace={show}
              onShow={show}
            />
          );
        })}
        {!isComplete && <MissingPins pins={pins} />}
        {isComplete && count < MAX_PINS && <NextPinOffer name={nameOf(count)} />}
      </div>
      <PinInfo />
    </Page>
  );
});

/** Shown while some pins haven't loaded, for example right after the user has bought one. */
const MissingPins = observer(function MissingPins({ pins }: { pins: Pins }) {
  if (pins.hasFailed) return <FailedPlaceholder onRetry={pins.load} />;
  return <SkeletonBox height={171} radius={15} />;
});

/** Offers another pin below the pins that the user already has. */
const NextPinOffer = observer(function NextPinOffer({ name }: { name: string }) {
  return (
    <section className={styles.next}>
      <PinPicture />
      <div>
        <h2 className={styles.nextName}>{name}</h2>
        <p className={styles.nextState}>{t('pinNotActivated')}</p>
      </div>
      <AppButton className={styles.activate} height={32} radius={8} labelSize={10.5} onClick={openPurchase}>
        {t('pinActivate')}
      </AppButton>
    </section>
  );
});
