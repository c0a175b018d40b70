import { PlaceCategory } from '@/api/schema/gen/club/v1/club_pb';
import { ClubStatus } from '@/api/schema/gen/search/v1/search_pb';
import { CallDuration } from '@/api/schema/gen/sns/v1/sns_pb';
import { systemAccounts } from '@/im/client/systemAccounts';
import type { User } from '../../accounts/users';
import type { Backend } from '../../backend';
import { DAY, HOUR } from '../../clock';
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

const receivedSparks = [
  { coins: 7, zh: '新人七天连续签到奖励', en: '7-day check-in reward' },
  { coins: 42, zh: '开通会员3个月', en: '3 months of VIP' },
  { coins: 49, zh: '充值火花', en: 'Sparks top-up' },
  { coins: 18, zh: '退回：呼唤未开始', en: 'Refund: Sparkle didn’t start' },
  { coins: 130, zh: '充值火花', en: 'Sparks top-up' },
];
const { HalfHour, TwoHours, TwentyFourHours } = CallDuration;
const boughtSparkles = [
  ...[HalfHour, HalfHour, TwoHours, HalfHour],
  ...[TwentyFourHours, HalfHour, TwoHours, HalfHour],
  ...[HalfHour, TwoHours, TwentyFourHours, HalfHour],
  ...[TwoHours, HalfHour, HalfHour, TwentyFourHours],
  ...[TwoHours, HalfHour, HalfHour, TwoHours],
];

/** Creates a transaction history for the user's balance of Sparks, the app's currency. */
function spendSparks({ balances, now }: Backend, id: number): void {
  for (const [index, duration] of boughtSparkles.entries()) {
    const at = now() - (boughtSparkles.length - index) * 4.3 * DAY;
    const received = index % 4 === 0 ? receivedSparks[index / 4] : undefined;
    if (received) balances.change(id, received.coins, received, at);
    const offer = sparkleOffers[duration];
    balances.change(id, -offer.price, titlesOf(offer), at + 3 * HOUR);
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
  for (const [n, city] of cities.entries()) {
    pins.change(id, pins.add(id).number, { ...randomPositionIn(city, random), valid: n !== 1 });
  }
  pins.add(id);
}

/** Creates a place that the reviewers have rejected, and their message to the owner. */
function createRejectedPlace(backend: Backend, id: number, random: Random): void {
  const place = backend.clubs.create({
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
