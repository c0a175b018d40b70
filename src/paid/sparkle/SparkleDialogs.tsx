/*
 * Two dialogs about the user's own Sparkle share one card. The card draws the picture, the
 * remaining time, a title and a hint, and it alone handles closing, by its button or when the
 * countdown stops running. The status dialog adds view and visitor numbers from the same countdown
 * state, so they change when that state is reloaded.
 */
import { observer } from 'mobx-react-lite';
import { type ReactNode, useEffect } from 'react';
import { useClose } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { GradientActionButton } from '@/ui_kit/buttons/GradientActionButton';
import { AppImage } from '@/ui_kit/images/AppImage';
import { useCallCountdown } from './CallCountdown';
import styles from './SparkleDialogs.module.css';
import { VisitorFaces } from './VisitorFaces';

/**
 * Shows the current results of the user's running Sparkle, a paid promotion of their profile. Closes
 * automatically when the Sparkle ends.
 */
export const SparkleStatusDialog = observer(function SparkleStatusDialog() {
  // Without `callInfo`, both numbers stay blank and the row of faces is empty.
  const { callInfo } = useCallCountdown();
  return (
    <SparkleCard title={t('sparkling')} hint={t('sparkleInProgress')}>
      <div className={styles.counts}>
        <div>
          {t('sparkleExposure')}
          <p>{callInfo?.profileViews}</p>
        </div>
        <div>
          {t('sparkleVisitorsSoFar')}
          <p>
            {callInfo?.homepageViews}
            <VisitorFaces faces={callInfo?.topVisitorAvatars ?? []} size={14} />
          </p>
        </div>
      </div>
    </SparkleCard>
  );
});

/**
 * The countdown must already be running when this opens, or the card closes it at once.
 * `offerSparkle` therefore opens it only after the start sheet has returned `true`.
 */
export const SparkleActivatedDialog = observer(function SparkleActivatedDialog() {
  return <SparkleCard title={t('sparkleActivated')} hint={t('sparkleActivatedHint')} />;
});

interface SparkleCardProps {
  title: string;
  hint: string;
  children?: ReactNode;
}

const SparkleCard = observer(function SparkleCard({ title, hint, children }: SparkleCardProps) {
  const close = useClose();
  const { isRunning } = useCallCountdown();
  // The effect also runs after the first render, not only when `isRunning` changes.
  useEffect(() => {
    if (!isRunning) close();
  }, [isRunning, close]);
  return (
    <section className={styles.card} data-testid="sparkle_status">
      <AppImage source="asset" path="assets/images/call_pay_top.svg" width={119} height={82} fit="cover" />
      <Countdown className={styles.left} />
      <h2 className={styles.title}>{title}</h2>
      <p className={styles.hint}>{hint}</p>
      {children}
      <div className={styles.ok}>
        <GradientActionButton width={161} onClick={() => close()}>
          {t('gotIt')}
        </GradientActionButton>
      </div>
    </section>
  );
});

/** A separate component, so that only this text re-renders every second. */
const Countdown = observer(function Countdown({ className }: { className?: string }) {
  return <span className={className}>{useCallCountdown().countdownText}</span>;
});
