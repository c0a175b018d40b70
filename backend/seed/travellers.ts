import { PlaceCategory } from '@/api/schema/gen/club/v1/club_pb';
import { ClubStatus } from '@/api/schema/gen/search/v1/search_pb';
import { imUidOf } from '../accounts/users';
import type { Backend } from '../backend';
import { HOUR, MINUTE } from '../clock';
import type { Language } from '../formatting';
import type { Caller } from '../gateway/authentication';
import { type City, cityAt, distanceKm, isInChina, type Position } from '../places/regions';
import { createPerson } from './createPerson';
import { draftsFromTopics } from './drafts';
import { travellers } from './people';
import { Random } from './random';
import { publish } from './seedPosts';

const NEARBY_KM = 40;
/** If fewer people are near a user, more are created there. */
const MIN_PEOPLE_NEARBY = 5;
const NEW_LOCALS = 10;
/** Number of created people who don't speak the local language. */
const NEW_FOREIGNERS = 4;

const demoPlaces: { zh: string; en: string; category: PlaceCategory; logo: string; cover: string }[] = [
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
 * Returns a function that creates people, posts and places near a user who would otherwise be alone on the
 * map. Its promise resolves when everything has been created.
 */
export function populateNearby(backend: Backend): (visitor: Caller) => Promise<void> {
  /** Maps each user and area to a promise that resolves when enough people are in the area. */
  const checks = new Map<string, Promise<void>>();
  return async ({ userId, position }) => {
    if (!position) return;
    // An area is half a degree wide.
    const key = [userId, Math.round(position.lat * 2), Math.round(position.lng * 2)].join();
    if (!checks.has(key)) {
      const isPopulated = !isAlone(backend, position);
      checks.set(key, isPopulated ? Promise.resolve() : populate(backend, position).catch(console.error));
    }
    await checks.get(key);
  };
}

function isAlone({ users }: Backend, here: Position): boolean {
  const peopleNearby = [...users.all.values()].filter(({ id }) => {
    const there = users.presence(id);
    return there !== undefined && distanceKm(here, there) < NEARBY_KM;
  });
  return peopleNearby.length < MIN_PEOPLE_NEARBY;
}

/**
 * Creates all people before the first `await`, so that a parallel request finds them and doesn't create more.
 */
async function populate(backend: Backend, here: Position): Promise<void> {
  const random = new Random(Math.round(here.lat * 1000));
  /** A position within a few kilometers of the user. */
  const randomPosition = () => ({
    lat: here.lat + (random.next() - 0.5) * 0.08,
    lng: here.lng + (random.next() - 0.5) * 0.1,
  });
  const city = cityAt(here.lat, here.lng)!;
  const localLanguage: Language = isInChina(city.adminCode) ? 'zh' : 'en';
  const locals = travellers.filter(({ language }) => language === localLanguage);
  const foreigners = travellers.filter(({ language }) => language !== localLanguage);
  const chosen = [...random.sample(locals, NEW_LOCALS), ...random.sample(foreigners, NEW_FOREIGNERS)];
  const created = chosen.map((person) => {
    const phone = `139${backend.store.nextNumber('travellerPhone', 90_000_000)}`;
    // This isn't the hash of any password, so nobody can log in to the account.
    const account = { phone, password: 'nobody knows' };
    const user = createPerson(backend, { ...person, city: city.name }, account, randomPosition(), random);
    backend.messenger.bots.add(imUidOf(user.id));
    return { user, language: person.language };
  });
  createPlaces(backend, city, localLanguage, randomPosition, created[0]!.user.id);
  for (const [index, { user, language }] of created.entries()) {
    // Every second person is online, because users without a membership only find people who are online.
    backend.users.setPresence(user.id, backend.now() - random.below(index % 2 === 0 ? 3 : 90) * MINUTE);
    const drafts = draftsFromTopics().filter((draft) => draft.language === language);
    for (const draft of random.sample(drafts, 1 + random.below(3))) {
      await publish(backend, user, draft, backend.now() - random.next() ** 2 * 90 * HOUR, random);
    }
  }
}

function createPlaces(
  { places }: Backend,
  { adminCode, name, english }: City,
  language: Language,
  randomPosition: () => Position,
  owner: number,
): void {
  for (const { category, logo, cover, ...names } of demoPlaces) {
    places.create({
      ...randomPosition(),
      adminCode,
      category,
      owner,
      name: names[language],
      description: '',
      phone: '',
      wechat: '',
      contacts: [],
      status: ClubStatus.NORMAL,
      address: language === 'zh' ? name : english,
      logo: `seed/logos/${logo}.jpg`,
      cover: `seed/photos/${cover}.jpg`,
    });
  }
}
