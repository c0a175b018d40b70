/*
 * Renders a real anchor whose click is redirected to the in-app web page. One key, `page`, selects
 * both the address and the title, so the two can't get mixed up.
 */
import { observer } from 'mobx-react-lite';
import type { MouseEvent } from 'react';
import { website } from '@/app/addresses';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { type TextKey, t } from '@/app/texts/texts';
import styles from './TermsLink.module.css';

/**
 * Each key must also exist in `website`, where the address is looked up.
 */
const titles = {
  terms: 'userTerms',
  privacy: 'privacyPolicy',
  valueAddedTerms: 'valueAddedTerms',
  sparkTerms: 'sparkTerms',
  faceVerification: 'faceTerms',
} as const;

interface TermsLinkProps {
  page: keyof typeof titles;
  text: TextKey;
}

/** A link within a sentence that opens the terms or the privacy policy. */
export const TermsLink = observer(function TermsLink({ page, text }: TermsLinkProps) {
  const url = website[page];
  const open = (event: MouseEvent) => {
    // Without this, the browser would follow `href` and navigate away from the app.
    event.preventDefault();
    void openNamedRoute('/other_common_website', { title: t(titles[page]), url });
  };
  return (
    <a className={styles.link} href={url} onClick={open}>
      {t(text)}
    </a>
  );
});
