import { observer } from 'mobx-react-lite';
import { website } from '@/app/addresses';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { useClose, usePageController } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { useAutoRetry } from '@/ui_kit/feedback/useAutoRetry';
import { Icon } from '@/ui_kit/images/Icon';
import { Page } from '@/ui_kit/layout/Page';
import { SkeletonBox } from '@/ui_kit/placeholders/SkeletonBox';
import { PaymentMethodButtons } from '../PayButtons';
import { TermsCheckbox, TermsLink } from '../TermsCheckbox';
import { newcomerPlan, plans, pricePerMonth, type VipPlan } from './plans';
import { VipPerksSection } from './VipPerksSection';
import { VipPurchaseController } from './VipPurchaseController';
import styles from './VipPurchasePage.module.css';

export default observer(function VipPurchasePage() {
  const close = useClose();
  const purchase = usePageController((services) => new VipPurchaseController(services, close));
  const { checkout, hasFailed, load } = purchase;
  const isLoading = purchase.plans.length === 0;
  useAutoRetry(hasFailed, load);
  const bottom = (
    <footer className={styles.pay} inert={isLoading}>
      <PaymentMethodButtons checkout={checkout} onPay={purchase.buyVipPlan} />
    </footer>
  );
  return (
    <Page title={t('vipPayment')} bottom={bottom} testId="vip_pop">
      <div className={styles.content}>
        <section inert={isLoading}>
          <ul className={styles.plans}>
            {isLoading && <PlansSkeleton />}
            {purchase.plans.map((plan) => (
              <li key={plan.product}>
                <VipPlanCard purchase={purchase} plan={plan} />
              </li>
            ))}
          </ul>
          <TermsCheckbox checkout={checkout} className={styles.terms}>
            {t('byContinuingYouAgree')}
            <TermsLink text="valueAddedTermsLink" title="valueAddedTerms" url={website.valueAddedTerms} />
            {t('listComma')}
            <TermsLink text="vipPrivacyPolicyLink" title="vipPrivacyPolicy" url={website.privacy} />
          </TermsCheckbox>
        </section>
        <div className={styles.band} />
        <VipPerksSection purchase={purchase} />
        <SubscriptionNotes />
      </div>
    </Page>
  );
});

const PlansSkeleton = () =>
  plans.map(({ product }) => <SkeletonBox key={product} width={89} height={112} radius={10} />);

interface VipPlanCardProps {
  purchase: VipPurchaseController;
  plan: VipPlan;
}

const VipPlanCard = observer(function VipPlanCard({ purchase, plan }: VipPlanCardProps) {
  const isForNewcomers = plan === newcomerPlan;
  return (
    <Pressable
      className={styles.plan}
      data-newcomer={isForNewcomers}
      aria-pressed={purchase.selectedPlan === plan}
      onClick={() => purchase.selectPlan(plan)}
    >
      <em>{isForNewcomers ? t('oncePerLifetime') : t('vipBonusSparks', { x: plan.bonusSparks })}</em>
      <b>{isForNewcomers ? t('newUserDeal') : duration(plan)}</b>
      <strong>
        <small>¥</small>
        {plan.price}
      </strong>
      <span>
        {isForNewcomers && duration(plan)} <s>{t('price', { x: plan.listPrice })}</s>
      </span>
      <u>
        {isForNewcomers
          ? t('dealEndsInDays', { x: purchase.daysLeft })
          : t('pricePerMonth', { x: pricePerMonth(plan) })}
      </u>
    </Pressable>
  );
});

const duration = ({ months }: VipPlan) => (months === 1 ? t('oneMonth') : t('monthCount', { x: months }));

const SubscriptionNotes = observer(function SubscriptionNotes() {
  const openTerms = () =>
    openNamedRoute('/other_common_website', { title: t('valueAddedTerms'), url: website.valueAddedTerms });
  return (
    <section className={styles.notes}>
      <h2 className={styles.heading}>{t('subscriptionNotesTitle')}</h2>
      {t('subscriptionNotes')
        .split('\n')
        .map((note) => (
          <p key={note} className={styles.note}>
            {note}
          </p>
        ))}
      <Pressable press="none" className={styles.more} onClick={openTerms}>
        {t('valueAddedTerms')}
        <Icon name="assets/images/button_right_9.svg" width={9} color="var(--placeholder)" />
      </Pressable>
    </section>
  );
});
