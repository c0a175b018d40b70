import { PlaceCategory } from '@/api/schema/gen/club/v1/club_pb';
import { ClubStatus } from '@/api/schema/gen/search/v1/search_pb';
import type { Backend } from '../../backend';
import { resultOf } from '../../chores';
import { day, hour } from '../../clock';
import { placeVerdict } from '../../reviews';
import type { User } from '../../users';
import { somewhereIn } from '../createPerson';
import type { Random } from '../random';
import { tellEarlier } from '../tellEarlier';

/** What a demo account owns: Sparks and Sparkles that are over, pins, and a place that was refused. */
export function seedBelongings(backend: Backend, { id }: User, pinCities: string[], random: Random): void {
  spendSparks(backend, id);
  buyPins(backend, id, pinCities, random);
  applyInVain(backend, id, random);
}

function spendSparks(backend: Backend, id: number): void {
  const { purses, sparkles, now } = backend;
  const spent = [2, 6, 2, 18, 2, 6, 2, 2, 6, 18, 2, 6, 2, 2, 2, 6, 2];
  for (const [n, price] of spent.entries()) {
    const at = now() - (spent.length - n) * 4.3 * day;
    if (n % 4 === 0) purses.move(id, 42, { zh: '充值火花', en: 'Sparks bought' }, 0, at);
    purses.move(id, -price, { zh: '极速呼唤', en: 'Sparkle' }, 0, at + 3 * hour);
  }
  for (const days of [9, 1]) sparkles.start(id, '', 2 * hour, now() - days * day);
  for (const sparkle of sparkles.takeEnded()) {
    const result = { zh: resultOf(sparkle, 'zh'), en: resultOf(sparkle, 'en') };
    tellEarlier(backend, 'QUON_PUSH_CALL', id, sparkle.endsAt, result);
  }
}

/** One in each city, of which the second is switched off, and one that hasn't found its place yet. */
function buyPins({ pins }: Backend, id: number, cities: string[], random: Random): void {
  for (const [n, city] of cities.entries()) {
    pins.change(id, pins.add(id).number, { ...somewhereIn(city, random), valid: n !== 1 });
  }
  pins.add(id);
}

/** The reviewers' message leads to the form, where the place can be mended. */
function applyInVain(backend: Backend, id: number, random: Random): void {
  const place = backend.clubs.create({
    ...{ name: '全场免费!!!', category: PlaceCategory.BAR, description: '', address: '上海市静安区' },
    ...{ ...somewhereIn('上海', random), adminCode: '310000', owner: id, status: ClubStatus.OFFLINE },
    ...{ phone: '', wechat: 'quon_free', contacts: [] },
    logo: 'seed/logos/sunset-coast.jpg',
    cover: 'seed/photos/wine-table.jpg',
  });
  tellEarlier(backend, 'quon-43', id, backend.now() - 2 * day, placeVerdict(place, false));
}
