import { makeAutoObservable, reaction, runInAction } from 'mobx';
import { cachedReply } from '@/api/client/cachedReply';
import { Product } from '@/api/client/product';
import type { ActivityItem } from '@/api/schema/gen/product/v1/product_pb';
import type { Disposer, PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { Checkout } from '../Checkout';
import { purchasesOf } from '../Purchases';
import type { PaymentMethod } from '../paymentServices';
import { perkGroups, type VipPerk } from './perks';
import { newcomerPlan, regularPlans, type VipPlan } from './plans';

const SECONDS_PER_DAY = 86_400;

/** Sells memberships. Shows the plans and the perks of the selected one. */
export class VipPurchaseController implements PageController {
  readonly checkout: Checkout;
  /**
   * Empty until the offer for new users has loaded. If the offer appeared later, it would move the other
   * plans on the screen.
   */
  plans: readonly VipPlan[] = [];
  selectedPlan?: VipPlan;
  selectedPerkGroup = 0;
  /** Whether the request for the offer for new users has failed. */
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
    this.checkout.ready();
    void this.load();
    const products = [newcomerPlan, ...regularPlans].map(({ product }) => product);
    const closeWhenPaid = reaction(
      () => purchasesOf(this.services).lastPaidOrder.get(),
      (order) => {
        if (order && products.includes(order.product)) this.leave();
      },
    );
    return [closeWhenPaid, this.services.device.lifecycle.refreshWhenOutdated(this.load)];
  }

  /** Whole days until the offer for new users ends. The page shows 0 on the last day. */
  get daysLeft(): number {
    return Math.floor(Number(this.newcomerOffer?.remainingSeconds ?? 0) / SECONDS_PER_DAY);
  }

  selectPlan(plan: VipPlan): void {
    this.selectedPlan = plan;
  }

  selectPerkGroup(group: number): void {
    this.selectedPerkGroup = group;
  }

  /** Returns those perks of a group that come with the selected plan. */
  perksInGroup(group: number): readonly VipPerk[] {
    const { perks } = perkGroups[group]!;
    const isForNewcomers = this.selectedPlan === newcomerPlan;
    return isForNewcomers ? perks.filter(({ offer }) => !offer.isExcludedForNewcomers) : perks;
  }

  async buyVipPlan(method: PaymentMethod): Promise<void> {
    if (this.selectedPlan) await this.checkout.pay(method, this.selectedPlan.product);
  }

  async load(): Promise<void> {
    this.hasFailed = false;
    const reply = await Product.getActivityList();
    const offers = reply ?? (await cachedReply(Product.getActivityList));
    runInAction(() => {
      this.hasFailed = !reply;
      this.showPlans(offers?.list[0]);
    });
  }

  private showPlans(offer: ActivityItem | undefined): void {
    this.newcomerOffer = offer;
    const isAvailable = offer !== undefined && !offer.hasPurchased && offer.remainingSeconds > 0;
    this.plans = isAvailable ? this.plansWithOffer() : regularPlans;
    if (this.selectedPlan && this.plans.includes(this.selectedPlan)) return;
    this.selectedPlan = this.plans[0];
    // The user accepted the terms for another plan, so ask for their consent again.
    this.checkout.setAgreed(false);
  }

  /**
   * Adds the offer for new users. If the page already shows the other plans, the offer comes last, so that
   * the other plans stay in place.
   */
  private plansWithOffer(): readonly VipPlan[] {
    if (this.plans.length === 0) return [newcomerPlan, ...regularPlans];
    return this.plans.includes(newcomerPlan) ? this.plans : [...regularPlans, newcomerPlan];
  }
}
