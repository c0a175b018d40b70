import { observer } from 'mobx-react-lite';
import { type ReactNode, useEffect, useRef } from 'react';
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
 * The checkbox for the terms of a purchase. It shakes if the user tries to buy something without accepting
 * them.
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
