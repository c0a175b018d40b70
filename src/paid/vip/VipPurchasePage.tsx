/*
 * Lets the user pick a membership plan, accept the terms and pay. VipPurchaseController receives
 * close as its leave callback and calls it once one of its products has been paid for. Selecting a
 * card sets selectedPlan, which decides both what buyVipPlan orders and which perks
 * VipPerksSection lists. Until the first load ends, a skeleton stands in for the plans.
 */
import { observer } from 'mobx-react-lite';
import { website } from '@/app/addresses';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { useClose, usePageController } from '@/app/navigation/useLayer';
import { t, tCount } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { useAutoRetry } from '@/ui_kit/feedback/useAutoRetry';
import { Icon } from '@/ui_kit/images/Icon';
import { Page } from '@/ui_kit/layout/Page';
import { SkeletonBox } from '@/ui_kit/placeholders/SkeletonBox';
import { TermsLink } from '@/ui_kit/website/TermsLink';
import { PaymentMethodButtons } from '../PayButtons';
import { TermsCheckbox } from '../TermsCheckbox';
import { newcomerPlan, pricePerMonth, regularPlans, type VipPlan } from './plans';
import { VipPerksSection } from './VipPerksSection';
import { VipPurchaseController } from './VipPurchaseController';
import styles from './VipPurchasePage.module.css';

export default observer(function VipPurchasePage() {
  const close = useClose();
  const purchase = usePageController((services) => new VipPurchaseController(services, close));
  // load still works when taken off the controller, because autoBind binds it. The same goes for
  // buyVipPlan, which is passed on as a handler below.
  const { checkout, hasFailed, load } = purchase;
  // The plans are empty only before the first load ends. A failed request also fills them, from
  // the cached reply or with the regular plans alone, so the page does not stay in this state
  // while it retries.
  const isLoading = purchase.plans.length === 0;
  useAutoRetry(hasFailed, load);
  // inert blocks taps and focus while no plan is selected; buyVipPlan would do nothing then.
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
            <TermsLink page="valueAddedTerms" text="valueAddedTermsLink" />
            {t('listComma')}
            <TermsLink page="privacy" text="vipPrivacyPolicyLink" />
          </TermsCheckbox>
        </section>
        <div className={styles.band} />
        <VipPerksSection purchase={purchase} />
        <SubscriptionNotes />
      </div>
    </Page>
  );
});

/**
 * One box for each regular plan. The offer gets none, since only the reply tells whether it is
 * available.
 */
const PlansSkeleton = () =>
  regularPlans.map(({ product }) => <SkeletonBox key={product} width={89} height={112} radius={10} />);

interface VipPlanCardProps {
  purchase: VipPurchaseController;
  plan: VipPlan;
}

const VipPlanCard = observer(function VipPlanCard({ purchase, plan }: VipPlanCardProps) {
  // The offer is recognised by identity, so plans must contain the newcomerPlan object itself and
  // not a copy. The controller relies on the same comparison to filter the perks.
  const isForNewcomers = plan === newcomerPlan;
  const texts = isForNewcomers ? newcomerPlanTexts(purchase.daysLeft) : planTexts(plan);
  // For a regular plan, texts.duration is undefined and React renders nothing for it, which leaves
  // just the crossed-out list price on that line.
  return (
    <Pressable
      className={styles.plan}
      data-newcomer={isForNewcomers}
      aria-pressed={purchase.selectedPlan === plan}
      onClick={() => purchase.selectPlan(plan)}
    >
      <em>{texts.badge}</em>
      <b>{texts.title}</b>
      <strong>
        <small>¥</small>
        {plan.price}
      </strong>
      <span>
        {texts.duration} <s>{t('price', { x: plan.listPrice })}</s>
      </span>
      <u>{texts.note}</u>
    </Pressable>
  );
});

interface PlanTexts {
  badge: string;
  /** The name of the offer for newcomers. Regular plans have no name, so their title is the duration. */
  title: string;
  /**
   * Set for the offer alone, whose title does not say how many months it covers.
   */
  duration?: string;
  note: string;
}

const planTexts = (plan: VipPlan): PlanTexts => ({
  badge: t('vipBonusSparks', { x: plan.bonusSparks }),
  title: formatDuration(plan),
  note: t('pricePerMonth', { x: pricePerMonth(plan) }),
});

/**
 * daysLeft is rounded down and can be 0: 90,000 remaining seconds give 1 day, and 86,399 give 0.
 * The count therefore has to read well for 0 too.
 */
const newcomerPlanTexts = (daysLeft: number): PlanTexts => ({
  badge: t('oncePerLifetime'),
  title: t('newUserDeal'),
  duration: formatDuration(newcomerPlan),
  note: tCount(daysLeft, 'dealEndsInOneDay', 'dealEndsInDays'),
});

/**
 * Serves as the title of a regular plan and as the extra duration of the offer, so both word the
 * months alike.
 */
const formatDuration = ({ months }: VipPlan) => tCount(months, 'oneMonth', 'monthCount');

const SubscriptionNotes = observer(function SubscriptionNotes() {
  const openTerms = () =>
    openNamedRoute('/other_common_website', { title: t('valueAddedTerms'), url: website.valueAddedTerms });
  // The notes are a single text with a line break between them, so a translation can have more or
  // fewer notes without a change here. Each line is its own key, so no two lines of the text may
  // be equal.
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
