import { systemAccounts } from '@/api/client/systemAccounts';
import { PlaceCategory } from '@/api/schema/gen/club/v1/club_pb';
import { ClubStatus } from '@/api/schema/gen/search/v1/search_pb';
import { CallDuration } from '@/api/schema/gen/sns/v1/sns_pb';
import type { User } from '../../accounts/users';
import type { Backend } from '../../backend';
import { DAY, HOUR } from '../../clock';
import type { Language } from '../../formatting';
import { sparkleNotice } from '../../jobs';
import { placeReviewNotice } from '../../moderation/reviews';
import { sparkleOffers, titlesOf } from '../../payments/sparkles';
import { randomPositionIn } from '../createPerson';
import type { Random } from '../random';

/**
 * Creates what a demo account owns: Sparks (the app's currency), finished Sparkles (paid boosts), pins (extra
 * positions on the map), and a rejected place.
 */
export function seedBelongings(backend: Backend, { id }: User, pinCities: string[], random: Random): void {
  spendSparks(backend, id);
  createSparkles(backend, id, random);
  buyPins(backend, id, pinCities, random);
  createRejectedPlace(backend, id, random);
}

const { HalfHour, TwoHours, TwentyFourHours } = CallDuration;

/** The Sparks that a user has received, and the Sparkles (paid boosts) for which they were then spent. */
const transactions: { received: Record<Language, string> & { coins: number }; spentOn: CallDuration[] }[] = [
  {
    received: { coins: 7, zh: '新人七天连续签到奖励', en: '7-day check-in reward' },
    spentOn: [HalfHour, HalfHour, TwoHours, HalfHour],
  },
  {
    received: { coins: 42, zh: '开通会员3个月', en: '3 months of VIP' },
    spentOn: [TwentyFourHours, HalfHour, TwoHours, HalfHour],
  },
  {
    received: { coins: 49, zh: '充值火花', en: 'Spark top-up' },
    spentOn: [HalfHour, TwoHours, TwentyFourHours, HalfHour],
  },
  {
    received: { coins: 18, zh: '退回：呼唤未开始', en: 'Refund: Sparkle didn’t start' },
    spentOn: [TwoHours, HalfHour, HalfHour, TwentyFourHours],
  },
  {
    received: { coins: 130, zh: '充值火花', en: 'Spark top-up' },
    spentOn: [TwoHours, HalfHour, HalfHour, TwoHours],
  },
];
const PURCHASE_INTERVAL_MS = 4.3 * DAY;

/** Creates a transaction history for the user's balance of Sparks, the app's currency. */
function spendSparks({ balances, now }: Backend, id: number): void {
  const purchaseCount = transactions.flatMap(({ spentOn }) => spentOn).length;
  let at = now() - purchaseCount * PURCHASE_INTERVAL_MS;
  for (const { received, spentOn } of transactions) {
    balances.change(id, received.coins, received, at);
    for (const duration of spentOn) {
      const offer = sparkleOffers[duration];
      balances.change(id, -offer.price, titlesOf(offer), at + 3 * HOUR);
      at += PURCHASE_INTERVAL_MS;
    }
  }
}

/**
 * Creates two finished Sparkles (paid boosts) with viewers and visitors, and the notices that link to their
 * results.
 */
function createSparkles(backend: Backend, id: number, random: Random): void {
  const { sparkles, visits, messenger, users, now } = backend;
  for (const daysAgo of [9, 1]) {
    const sparkle = sparkles.start(id, '', 2 * HOUR, now() - daysAgo * DAY);
    for (const viewer of random.sample([...users.all.values()], 60)) sparkles.addViewer(sparkle, viewer.id);
    for (const [index, { visitor }] of visits.of(id).slice(-12).entries()) {
      const hasSeenSparkle = index >= 2;
      if (hasSeenSparkle) sparkles.addViewer(sparkle, visitor);
      visits.add(visitor, id, sparkle.startedAt + random.next() * 2 * HOUR);
    }
    visits.markRead(visits.during(sparkle));
  }
  for (const sparkle of sparkles.takeEnded())
    messenger.sendSystemMessage(systemAccounts.sparkles, id, sparkleNotice(sparkle), sparkle.endsAt);
}

/**
 * Creates a pin (an extra position on the map) in each city, and one without a position. The second pin is
 * turned off.
 */
function buyPins({ pins }: Backend, id: number, cities: string[], random: Random): void {
  for (const [index, city] of cities.entries()) {
    const isOn = index !== 1;
    pins.change(id, pins.add(id).number, { ...randomPositionIn(city, random), valid: isOn });
  }
  pins.add(id);
}

/** Creates a place that the reviewers have rejected, and their message to the owner. */
function createRejectedPlace(backend: Backend, id: number, random: Random): void {
  const place = backend.places.create({
    name: '全场免费!!!',
    category: PlaceCategory.BAR,
    description: '',
    address: '上海市静安区',
    ...randomPositionIn('上海', random),
    adminCode: '310000',
    owner: id,
    status: ClubStatus.OFFLINE,
    phone: '',
    wechat: 'quon_free',
    contacts: [],
    logo: 'seed/logos/sunset-coast.jpg',
    cover: 'seed/photos/wine-table.jpg',
  });
  backend.messenger.sendSystemMessage(
    systemAccounts.reviews,
    id,
    placeReviewNotice(place, false),
    backend.now() - 2 * DAY,
  );
}
