import { observer } from 'mobx-react-lite';
import { useEffect, useRef, useState } from 'react';
import { website } from '@/app/addresses';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { useServices } from '@/app/services';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { showToast } from '@/ui_kit/feedback/overlay';
import { AppImage } from '@/ui_kit/images/AppImage';
import { AppCheckbox } from '@/ui_kit/inputs/AppCheckbox';
import styles from './PayButtons.module.css';
import { type PayWay, payOrder } from './payOrder';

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
  const terms = useRef<HTMLDivElement>(null);
  const [hasAgreed, setHasAgreed] = useState(false);
  const [hasWeChat, setHasWeChat] = useState(true);
  useEffect(() => {
    services.device.weChat.isWeChatInstalled().then(setHasWeChat, services.reportError);
  }, [services]);
  const pay = (way: PayWay) => {
    if (!hasAgreed) {
      showToast(t('agreeToServiceTerms'));
      terms.current?.animate(shake, { duration: 480, easing: 'ease-in-out' });
      return;
    }
    payOrder(services, way, product).catch(services.reportError);
    onStart?.();
  };
  return (
    <>
      <div className={styles.ways}>
        <Pressable className={styles.way} data-way="alipay" onClick={() => pay('alipay')}>
          <AppImage source="asset" path="assets/images/pay_alipay_22.svg" width={22} />
          {t('payWithAlipay')}
        </Pressable>
        {hasWeChat && (
          <Pressable className={styles.way} data-way="wechat" onClick={() => pay('wechat')}>
            <AppImage source="asset" path="assets/images/pay_wechat_22.svg" width={22} />
            {t('payWithWechat')}
          </Pressable>
        )}
      </div>
      <div ref={terms} className={styles.terms}>
        <AppCheckbox
          checked={hasAgreed}
          onChange={setHasAgreed}
          label={t('valueAddedTerms')}
          size={12}
          top={1.5}
        />
        <p>
          {consent}
          <ValueAddedTermsLink />
        </p>
      </div>
    </>
  );
});

const shake = [0, 8, -8, 8, -8, 8, 0].map((x) => ({ transform: `translateX(${x}px)` }));

/** The name of the terms within a sentence; a tap shows them. */
export const ValueAddedTermsLink = observer(function ValueAddedTermsLink() {
  const open = () =>
    openNamedRoute('/other_common_website', { title: t('valueAddedTerms'), url: website.valueAddedTerms });
  return (
    <button type="button" className={styles.link} onClick={open}>
      {t('valueAddedTermsLink')}
    </button>
  );
});
