import { makeAutoObservable, reaction, runInAction } from 'mobx';
import { keptReply } from '@/api/client/callApi';
import { Product } from '@/api/client/product';
import type { ActivityItem, GetActivityListReply } from '@/api/schema/gen/product/v1/product_pb';
import type { Ending, PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { Checkout } from '../Checkout';
import { purchasesOf } from '../Purchases';
import type { PayWay } from '../paymentServices';
import { newcomerPlan, perkGroups, plans, type VipPerk, type VipPlan } from './plans';

const SECONDS_A_DAY = 86_400;

/** The membership's plans, and what each brings. */
export class VipPurchaseController implements PageController {
  readonly checkout: Checkout;
  selectedPerkGroup = 0;
  /** What newcomers get isn't known. */
  hasFailed = false;
  private newcomerOffer?: ActivityItem;
  private chosenPlan?: VipPlan;

  constructor(
    private readonly services: Services,
    private readonly leave: () => void,
  ) {
    this.checkout = new Checkout(services);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): Ending[] {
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

  get newcomerOfferQualifies(): boolean {
    const { newcomerOffer: offer } = this;
    return offer !== undefined && !offer.hasPurchased && offer.remainingSeconds > 0;
  }

  /** Whole ones, as the offer counts them. */
  get daysLeft(): number {
    return Math.floor(Number(this.newcomerOffer?.remainingSeconds ?? 0) / SECONDS_A_DAY);
  }

  get plans(): readonly VipPlan[] {
    return this.newcomerOfferQualifies ? [newcomerPlan, ...plans] : plans;
  }

  /** The best one for him, until he chooses another. An offer that has ended can't stay chosen. */
  get selectedPlan(): VipPlan {
    return this.plans.find((plan) => plan === this.chosenPlan) ?? this.plans[0]!;
  }

  selectPlan(plan: VipPlan): void {
    this.chosenPlan = plan;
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
    await this.checkout.pay(way, this.selectedPlan.product);
  }

  async load(): Promise<void> {
    this.hasFailed = false;
    const asked = Product.getActivityList();
    this.show(await keptReply(Product.getActivityList));
    const reply = await asked;
    this.show(reply);
    runInAction(() => {
      this.hasFailed = !reply;
    });
  }

  private show(reply: GetActivityListReply | undefined): void {
    if (!reply) return;
    runInAction(() => {
      this.newcomerOffer = reply.list[0];
    });
  }
}
