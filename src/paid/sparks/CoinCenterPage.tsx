/*
 * Renders the top-up screen around one CoinCenterController, which holds the selected package, the
 * payment method and the checkout. The package and payment options write the user's choice to that
 * controller and, as MobX observers, render again when it changes. The buy button passes nothing
 * itself: buySparks reads both choices from the controller and hands them to the checkout. The
 * balance comes from the store of the services and not from the reply of the query, so a value
 * kept there can be shown before the request ends.
 */
import { observer } from 'mobx-react-lite';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { usePageController } from '@/app/navigation/useLayer';
import { t, tCount } from '@/app/texts/texts';
import { AppButton } from '@/ui_kit/buttons/AppButton';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { useAutoRetry } from '@/ui_kit/feedback/useAutoRetry';
import { AppImage } from '@/ui_kit/images/AppImage';
import { TickMark } from '@/ui_kit/inputs/TickMark';
import { Page } from '@/ui_kit/layout/Page';
import { SkeletonBox } from '@/ui_kit/placeholders/SkeletonBox';
import { TermsLink } from '@/ui_kit/website/TermsLink';
import type { PaymentMethod } from '../paymentServices';
import { TermsCheckbox } from '../TermsCheckbox';
import { CoinCenterController, packages, type SparkPackage } from './CoinCenterController';
import styles from './CoinCenterPage.module.css';

/** Sells Sparks, the app's currency. The API and the routes call them coins. */
export default observer(function CoinCenterPage() {
  const center = usePageController((services) => new CoinCenterController(services));
  const { checkout, query } = center;
  // query.load is passed as a function and not called here. The first request is made by ready(),
  // so this hook only matters once hasFailed is true.
  useAutoRetry(query.hasFailed, query.load);
  const history = (
    <Pressable className={styles.history} onClick={() => openNamedRoute('/me_coin_history')}>
      {t('sparkHistoryButton')}
    </Pressable>
  );
  // The balance is undefined only while the store has no value for it, and ?? then shows the
  // skeleton. A balance of 0 is a real value and must appear as 0, which || would replace with the
  // skeleton. buySparks can be passed as a bare handler because the controller binds its methods
  // with autoBind.
  return (
    <Page title={t('mySparks')} end={history} testId="coin_center">
      <section className={styles.balance} data-testid="balance">
        <AppImage source="asset" path="assets/images/icon_spark.svg" width={41} height={41} />
        <b>{center.balance ?? <SkeletonBox width={48} height={24} radius={4} />}</b>
      </section>
      <section className={styles.purchase}>
        <h2 className={styles.heading}>{t('buySparks')}</h2>
        <p className={styles.hint}>{t('buySparksHint')}</p>
        <div className={styles.packages}>
          {packages.map((sparkPackage) => (
            <Package key={sparkPackage.product} center={center} sparkPackage={sparkPackage} />
          ))}
        </div>
        <h2 className={styles.heading}>{t('paymentMethod')}</h2>
        {checkout.hasWeChat && <PaymentMethodOption center={center} method="wechat" />}
        <PaymentMethodOption center={center} method="alipay" />
        <AppButton
          className={styles.buy}
          width={345}
          height={38}
          radius={20}
          labelSize={14}
          onClick={center.buySparks}
        >
          {t('topUpFor', { x: center.selected.price })}
        </AppButton>
        <TermsCheckbox checkout={checkout} className={styles.terms}>
          {t('byContinuingYouAgree')}
          <TermsLink page="sparkTerms" text="sparkTermsLink" />
          {t('and')}
          <TermsLink page="privacy" text="safetyTipsLink" />
        </TermsCheckbox>
      </section>
      <div className={styles.band} />
      <section className={styles.notes}>
        <h2 className={styles.heading}>{t('importantNotes')}</h2>
        <p>{t('topUpNotes')}</p>
      </section>
    </Page>
  );
});

interface PackageProps {
  center: CoinCenterController;
  sparkPackage: SparkPackage;
}

const Package = observer(function Package({ center, sparkPackage }: PackageProps) {
  const { price, bonus } = sparkPackage;
  // The price counts as Sparks because one yuan buys one: a price of 45 with a bonus of 4 gives
  // 49.
  const count = price + bonus;
  // The pressed state compares objects by identity. This works because selectPackage stores the
  // very object from packages, and deep: false keeps MobX from wrapping it in a proxy. A copy with
  // equal fields would not look selected.
  return (
    <Pressable
      className={styles.package}
      aria-pressed={center.selected === sparkPackage}
      onClick={() => center.selectPackage(sparkPackage)}
    >
      {bonus > 0 && <em>{t('bonusSparks', { x: bonus })}</em>}
      <span>
        <b>{count}</b> <small>{tCount(count, 'spark', 'sparks')}</small>
      </span>
      <span className={styles.price}>{t('price', { x: price })}</span>
    </Pressable>
  );
});

interface PaymentMethodOptionProps {
  center: CoinCenterController;
  method: PaymentMethod;
}

const PaymentMethodOption = observer(function PaymentMethodOption({
  center,
  method,
}: PaymentMethodOptionProps) {
  // Until the user chooses, paymentMethod falls back to WeChat if the checkout has it and to
  // Alipay otherwise, so an option is marked from the start. The default can still move if
  // hasWeChat changes; an explicit choice no longer depends on it.
  const isChosen = center.paymentMethod === method;
  // The method names both the icon and the label: 'alipay' loads spark_alipay_22.svg and the text
  // 'alipay'. A new method needs both.
  return (
    <Pressable
      className={styles.method}
      role="radio"
      aria-checked={isChosen}
      onClick={() => center.choosePayMethod(method)}
    >
      <AppImage source="asset" path={`assets/images/spark_${method}_22.svg`} width={22} height={22} />
      {t(method)}
      <TickMark className={styles.tick} isOn={isChosen} width={18} />
    </Pressable>
  );
});
