import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { useServices } from '@/app/services';
import { t } from '@/app/texts/texts';
import { LoadingButton } from '@/ui_kit/buttons/LoadingButton';
import { AppImage } from '@/ui_kit/images/AppImage';
import { TermsLink } from '@/ui_kit/website/TermsLink';
import { Checkout } from './Checkout';
import styles from './PayButtons.module.css';
import type { PaymentMethod } from './paymentServices';
import { TermsCheckbox } from './TermsCheckbox';

interface PayButtonsProps {
  product: string;
  /** The text before the link to the terms. */
  consent: string;
  /** Called when the user has accepted the terms and taps a payment method. */
  onPaymentStart?: () => void;
}

/**
 * Shows a button for each payment method, and a checkbox for the terms. The buttons buy the product
 * immediately.
 */
export const PayButtons = observer(function PayButtons({
  product,
  consent,
  onPaymentStart,
}: PayButtonsProps) {
  const services = useServices();
  const [checkout] = useState(() => new Checkout(services));
  useEffect(() => checkout.ready(), [checkout]);
  const pay = (method: PaymentMethod) => {
    // If the user hasn't accepted the terms, this only reminds them to do so.
    void checkout.pay(method, product);
    if (checkout.hasAgreed) onPaymentStart?.();
  };
  return (
    <>
      <PaymentMethodButtons checkout={checkout} onPay={pay} />
      <TermsCheckbox checkout={checkout} className={styles.below}>
        {consent}
        <TermsLink page="valueAddedTerms" text="valueAddedTermsLink" />
      </TermsCheckbox>
    </>
  );
});

interface PaymentMethodButtonsProps {
  checkout: Checkout;
  onPay: (method: PaymentMethod) => void;
}

/** Only the buttons, for pages that show the terms elsewhere. */
export const PaymentMethodButtons = observer(function PaymentMethodButtons({
  checkout,
  onPay,
}: PaymentMethodButtonsProps) {
  return (
    <div className={styles.methods}>
      <LoadingButton className={styles.method} data-method="alipay" onClick={() => onPay('alipay')}>
        <AppImage source="asset" path="assets/images/pay_alipay_22.svg" width={22} />
        {t('payWithAlipay')}
      </LoadingButton>
      {checkout.hasWeChat && (
        <LoadingButton className={styles.method} data-method="wechat" onClick={() => onPay('wechat')}>
          <AppImage source="asset" path="assets/images/pay_wechat_22.svg" width={22} />
          {t('payWithWechat')}
        </LoadingButton>
      )}
    </div>
  );
});
