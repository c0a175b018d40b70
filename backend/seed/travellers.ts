import { PlaceCategory } from '@/api/schema/gen/club/v1/club_pb';
import { ClubStatus } from '@/api/schema/gen/search/v1/search_pb';
import { imUidOf } from '../accounts/users';
import type { Backend } from '../backend';
import { hour, minute } from '../clock';
import type { Language } from '../formatting';
import type { Caller } from '../gateway/authentication';
import { type City, cityAt, distanceKm } from '../places/regions';
import { createPerson } from './createPerson';
import { travellers } from './people';
import { Random } from './random';
import { fromTopics, publish } from './seedPosts';

const nearKm = 40;
/** How many speak the language of the place, and how many another. */
const companions = { local: 10, other: 4 };

const shops: { zh: string; en: string; category: PlaceCategory; logo: string; cover: string }[] = [
  {
    zh: '街角咖啡',
    en: 'Corner Coffee',
    category: PlaceCategory.LEISURE,
    logo: 'halfway-tea',
    cover: 'espresso',
  },
  {
    zh: '今晚有鼓',
    en: 'Drums Tonight',
    category: PlaceCategory.BAR,
    logo: 'under-the-drum',
    cover: 'djembe',
  },
  {
    zh: '无名画廊',
    en: 'Gallery No Name',
    category: PlaceCategory.CULTURE,
    logo: 'creek-studio',
    cover: 'blue-brush',
  },
  {
    zh: '早起步道',
    en: 'Early Trail',
    category: PlaceCategory.OUTDOOR,
    logo: 'west-wall',
    cover: 'narrow-path',
  },
  {
    zh: '借宿一晚',
    en: 'One More Night',
    category: PlaceCategory.LODGING,
    logo: 'lake-hut',
    cover: 'larch-slope',
  },
];

/**
 * Wherever somebody opens the app for the first time, the map shall not be empty: people turn up there with some
 * posts, and a few places open. What was there stays as it was. Whatever somebody asks from there waits for them.
 */
export function welcomeEverywhere(backend: Backend): (visitor: Caller) => Promise<void> {
  const welcomes = new Map<string, Promise<void>>();
  return async ({ userId, position }) => {
    if (!position) return;
    const visit = [userId, Math.round(position.lat * 2), Math.round(position.lng * 2)].join();
    if (!welcomes.has(visit)) {
      const isReady = !isLonely(backend, position);
      welcomes.set(visit, isReady ? Promise.resolve() : settle(backend, position).catch(console.error));
    }
    await welcomes.get(visit);
  };
}

function isLonely({ users }: Backend, here: { lat: number; lng: number }): boolean {
  const others = [...users.all.values()].filter(({ id }) => {
    const there = users.presence(id);
    return there !== undefined && distanceKm(here, there) < nearKm;
  });
  return others.length < 5;
}

/** Brings people and places to this area. All people are there before the first post: nobody is brought twice. */
async function settle(backend: Backend, here: { lat: number; lng: number }): Promise<void> {
  const random = new Random(Math.round(here.lat * 1000));
  const near = () => ({
    lat: here.lat + (random.next() - 0.5) * 0.08,
    lng: here.lng + (random.next() - 0.5) * 0.1,
  });
  const city = cityAt(here.lat, here.lng)!;
  // Codes of China's provinces are longer than those of countries.
  const language: Language = city.adminCode.length === 6 ? 'zh' : 'en';
  const [local, other] = [true, false].map((isLocal) =>
    travellers.filter((person) => (person.language === language) === isLocal),
  ) as [typeof travellers, typeof travellers];
  const guests = [...random.sample(local, companions.local), ...random.sample(other, companions.other)];
  const settled = guests.map((person) => {
    const phone = `139${backend.store.nextNumber('travellerPhone', 90_000_000)}`;
    const account = { phone, password: 'nobody knows' };
    const user = createPerson(backend, { ...person, city: city.name }, account, near(), random);
    backend.messenger.bots.add(imUidOf(user.id));
    return { user, language: person.language };
  });
  openShops(backend, city, language, near, settled[0]!.user.id);
  for (const { user, language } of settled) {
    backend.users.setPresence(user.id, backend.now() - random.below(90) * minute);
    const drafts = fromTopics().filter((draft) => draft.language === language);
    for (const draft of random.sample(drafts, 1 + random.below(3))) {
      await publish(backend, user, draft, backend.now() - random.next() ** 2 * 90 * hour, random);
    }
  }
}

function openShops(
  { clubs }: Backend,
  { adminCode, name, english }: City,
  language: Language,
  near: () => { lat: number; lng: number },
  owner: number,
): void {
  for (const { category, logo, cover, ...names } of shops) {
    clubs.create({
      ...{ ...near(), adminCode, category, owner, name: names[language] },
      ...{ description: '', phone: '', wechat: '', contacts: [], status: ClubStatus.NORMAL },
      address: language === 'zh' ? name : english,
      logo: `seed/logos/${logo}.jpg`,
      cover: `seed/photos/${cover}.jpg`,
    });
  }
}
