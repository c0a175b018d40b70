import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { website } from '@/app/addresses';
import { useServices } from '@/app/services';
import { t } from '@/app/texts/texts';
import { LoadingButton } from '@/ui_kit/buttons/LoadingButton';
import { AppImage } from '@/ui_kit/images/AppImage';
import { Checkout } from './Checkout';
import styles from './PayButtons.module.css';
import type { PayWay } from './paymentServices';
import { TermsName, TermsRow } from './TermsRow';

interface PayButtonsProps {
  product: string;
  /** What the user agrees to, before the name of the terms. */
  consent: string;
  /** The payment begins. */
  onStart?: () => void;
}

/** The ways to pay for something at once, and the terms that go with it. */
export const PayButtons = observer(function PayButtons({ product, consent, onStart }: PayButtonsProps) {
  const services = useServices();
  const [checkout] = useState(() => new Checkout(services));
  useEffect(() => void checkout.ready().catch(services.reportError), [checkout, services]);
  const pay = (way: PayWay) => {
    void checkout.pay(way, product);
    if (checkout.hasAgreed) onStart?.();
  };
  return (
    <>
      <PayWays checkout={checkout} onPay={pay} />
      <TermsRow checkout={checkout} className={styles.below}>
        {consent}
        <TermsName text="valueAddedTermsLink" title="valueAddedTerms" url={website.valueAddedTerms} />
      </TermsRow>
    </>
  );
});

interface PayWaysProps {
  checkout: Checkout;
  onPay: (way: PayWay) => void;
}

export const PayWays = observer(function PayWays({ checkout, onPay }: PayWaysProps) {
  return (
    <div className={styles.ways}>
      <LoadingButton className={styles.way} data-way="alipay" onClick={() => onPay('alipay')}>
        <AppImage source="asset" path="assets/images/pay_alipay_22.svg" width={22} />
        {t('payWithAlipay')}
      </LoadingButton>
      {checkout.hasWeChat && (
        <LoadingButton className={styles.way} data-way="wechat" onClick={() => onPay('wechat')}>
          <AppImage source="asset" path="assets/images/pay_wechat_22.svg" width={22} />
          {t('payWithWechat')}
        </LoadingButton>
      )}
    </div>
  );
});
