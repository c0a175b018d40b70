import { observer } from 'mobx-react-lite';
import { type ReactNode, useEffect, useRef } from 'react';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { type TextKey, t } from '@/app/texts/texts';
import { AppCheckbox } from '@/ui_kit/inputs/AppCheckbox';
import type { Checkout } from './Checkout';
import styles from './PayButtons.module.css';

interface TermsRowProps {
  checkout: Checkout;
  /** The sentence with the terms' names in it. */
  children: ReactNode;
  className?: string;
}

/** The terms of a purchase with their tick. Whoever buys without it is shown where it is. */
export const TermsRow = observer(function TermsRow({ checkout, children, className = '' }: TermsRowProps) {
  const row = useRef<HTMLDivElement>(null);
  const { reminders } = checkout;
  useEffect(() => {
    if (reminders > 0) row.current?.animate(shake, { duration: 480, easing: 'ease-in-out' });
  }, [reminders]);
  return (
    <div ref={row} className={`${styles.terms} ${className}`}>
      <AppCheckbox checked={checkout.hasAgreed} onChange={checkout.agree} size={11} top={1}>
        <span>{children}</span>
      </AppCheckbox>
    </div>
  );
});

const shake = [0, 8, -8, 8, -8, 8, 0].map((x) => ({ transform: `translateX(${x}px)` }));

interface TermsNameProps {
  text: TextKey;
  title: TextKey;
  url: string;
}

/** The name of some terms within a sentence; a tap shows them. */
export const TermsName = observer(function TermsName({ text, title, url }: TermsNameProps) {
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
