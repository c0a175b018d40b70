import { observer } from 'mobx-react-lite';
import { type ReactNode, useEffect, useRef } from 'react';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { type TextKey, t } from '@/app/texts/texts';
import { AppCheckbox } from '@/ui_kit/inputs/AppCheckbox';
import type { Checkout } from './Checkout';
import styles from './PayButtons.module.css';

interface TermsCheckboxProps {
  checkout: Checkout;
  /** A sentence that contains `TermsLink`s. */
  children: ReactNode;
  className?: string;
}

/**
 * The checkbox with which the user accepts the terms of a purchase. It shakes if they try to buy without it.
 */
export const TermsCheckbox = observer(function TermsCheckbox({
  checkout,
  children,
  className = '',
}: TermsCheckboxProps) {
  const row = useRef<HTMLDivElement>(null);
  const { reminderCount } = checkout;
  useEffect(() => {
    if (reminderCount > 0) row.current?.animate(shake, { duration: 480, easing: 'ease-in-out' });
  }, [reminderCount]);
  return (
    <div ref={row} className={`${styles.terms} ${className}`}>
      <AppCheckbox checked={checkout.hasAgreed} onChange={checkout.setAgreed} size={11} top={1}>
        <span>{children}</span>
      </AppCheckbox>
    </div>
  );
});

const shake = [0, 8, -8, 8, -8, 8, 0].map((x) => ({ transform: `translateX(${x}px)` }));

interface TermsLinkProps {
  text: TextKey;
  title: TextKey;
  url: string;
}

/** A link within a sentence, which opens the terms. */
export const TermsLink = observer(function TermsLink({ text, title, url }: TermsLinkProps) {
  return (
    <a
      className={styles.link}
      href={url}
      onClick={(event) => {
        event.preventDefault();
        event.stopPropagation();
        void openNamedRoute('/other_common_website', { title: t(title), url });
      }}
    >
      {t(text)}
    </a>
  );
});
