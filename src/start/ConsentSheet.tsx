/*
 * Shows the consent text with two answers. Agreeing stores the consent, starts what had to wait
 * for it and then routes to the next page; refusing calls leaveApp. One flag locks the sheet while
 * this runs.
 */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { routeAfterStart } from '@/account/routeAfterStart';
import { useServices } from '@/app/services';
import { t, texts } from '@/app/texts/texts';
import { GradientActionButton } from '@/ui_kit/buttons/GradientActionButton';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { RoundedSheet } from '@/ui_kit/dialogs/showRoundedBottomSheet';
import { parseNumberedPoints } from '@/ui_kit/text/parseNumberedPoints';
import { TermsLink } from '@/ui_kit/website/TermsLink';
import styles from './ConsentSheet.module.css';
import { recordConsentAccepted, startAfterConsent } from './consent';

/** Asks for the privacy consent at the first start. If the user refuses, the app closes. */
export const ConsentSheet = observer(function ConsentSheet() {
  const services = useServices();
  const [hasAgreed, setAgreed] = useState(false);
  const agree = async () => {
    // Set before any waiting, this makes the sheet inert and the button busy, so a second tap
    // can't start the sequence again.
    setAgreed(true);
    // The consent is stored before the slower steps, so the answer is already recorded while they
    // run.
    recordConsentAccepted(services.store);
    // Routing waits for this, so the next page opens only after the start has finished.
    await startAfterConsent(services);
    // The flag is cleared whether routing succeeds or fails. If it fails and the sheet is still
    // open, the user can try again.
    await routeAfterStart(services).finally(() => setAgreed(false));
  };
  return (
    <RoundedSheet radius={20}>
      <div className={styles.sheet} inert={hasAgreed} data-testid="consent">
        <h1 className={styles.title}>{t('consentGreeting')}</h1>
        <ConsentText />
        <footer className={styles.answers}>
          <GradientActionButton busy={hasAgreed} onClick={agree}>
            {t('agreeAndContinue')}
          </GradientActionButton>
          <Pressable className={styles.quit} onClick={services.leaveApp}>
            {t('disagreeAndQuit')}
          </Pressable>
        </footer>
      </div>
    </RoundedSheet>
  );
});

/**
 * Builds the intro from translated fragments with links between them. In English, `space`
 * separates the fragments, while in other languages it is empty and they follow each other
 * directly.
 */
const ConsentText = observer(function ConsentText() {
  // Chinese sentences are joined without spaces.
  const space = texts.language === 'en' ? ' ' : '';
  // One translated text holds both the end of the intro and the numbered points, which are split
  // here so that the points can be laid out as a list.
  const { intro, points } = parseNumberedPoints(t('consentDetails'));
  return (
    <div className={styles.text}>
      <p>
        {t('consentIntro') + space}
        <TermsLink page="terms" text="userTermsLink" />
        {t('listComma')}
        <TermsLink page="privacy" text="consentPrivacyLink" />
        {space + t('consentTapToRead') + space}
        <TermsLink page="privacy" text="consentSummaryLink" />
        {intro}
      </p>
      <ol>
        {points.map(({ number, text }) => (
          <li key={number + text} className={styles.point}>
            <span className={styles.number}>{number}</span>
            <p>{text}</p>
          </li>
        ))}
      </ol>
    </div>
  );
});
