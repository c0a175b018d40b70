import { makeAutoObservable, reaction, runInAction } from 'mobx';
import { cachedReply } from '@/api/client/callApi';
import { Product } from '@/api/client/product';
import type { ActivityItem } from '@/api/schema/gen/product/v1/product_pb';
import type { Disposer, PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { Checkout } from '../Checkout';
import { purchasesOf } from '../Purchases';
import type { PayWay } from '../paymentServices';
import { newcomerPlan, perkGroups, plans, type VipPerk, type VipPlan } from './plans';

const SECONDS_A_DAY = 86_400;

/** The membership's plans, and what each brings. */
export class VipPurchaseController implements PageController {
  readonly checkout: Checkout;
  /** None before it is known what newcomers get: what the user sees stays where it is. */
  plans: readonly VipPlan[] = [];
  selectedPlan?: VipPlan;
  selectedPerkGroup = 0;
  /** What newcomers get isn't known. */
  hasFailed = false;
  private newcomerOffer?: ActivityItem;

  constructor(
    private readonly services: Services,
    private readonly leave: () => void,
  ) {
    this.checkout = new Checkout(services);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): Disposer[] {
    void this.checkout.ready();
    void this.load();
    const isPlan = (product = '') => [newcomerPlan, ...plans].some((plan) => plan.product === product);
    return [
      reaction(
        () => purchasesOf(this.services).sold.get(),
        (sold) => isPlan(sold?.product) && this.leave(),
      ),
    ];
  }

  /** Whole ones, as the offer counts them. */
  get daysLeft(): number {
    return Math.floor(Number(this.newcomerOffer?.remainingSeconds ?? 0) / SECONDS_A_DAY);
  }

  selectPlan(plan: VipPlan): void {
    this.selectedPlan = plan;
  }

  selectPerkGroup(group: number): void {
    this.selectedPerkGroup = group;
  }

  /** What the chosen plan brings. */
  perksOf(group: number): readonly VipPerk[] {
    const { perks } = perkGroups[group]!;
    return perks.filter(({ isWithPlans }) => !isWithPlans || this.selectedPlan !== newcomerPlan);
  }

  async buyVipPlan(way: PayWay): Promise<void> {
    if (this.selectedPlan) await this.checkout.pay(way, this.selectedPlan.product);
  }

  async load(): Promise<void> {
    this.hasFailed = false;
    const reply = await Product.getActivityList();
    const known = reply ?? (await cachedReply(Product.getActivityList));
    runInAction(() => {
      this.hasFailed = !reply;
      this.showPlans(known?.list[0]);
    });
  }

  /** The best plan is selected at first. From then on only the user selects another, and what comes late stands last. */
  private showPlans(offer: ActivityItem | undefined): void {
    this.newcomerOffer = offer;
    const isOpen = offer !== undefined && !offer.hasPurchased && offer.remainingSeconds > 0;
    if (!isOpen) this.plans = plans;
    else if (this.plans.length === 0) this.plans = [newcomerPlan, ...plans];
    else if (!this.plans.includes(newcomerPlan)) this.plans = [...plans, newcomerPlan];
    if (this.selectedPlan && this.plans.includes(this.selectedPlan)) return;
    this.selectedPlan = this.plans[0];
    this.checkout.agree(false);
  }
}
