import { PlaceCategory } from '@/api/schema/gen/club/v1/club_pb';
import { ClubStatus } from '@/api/schema/gen/search/v1/search_pb';
import type { User } from '../accounts/users';
import type { Backend } from '../backend';
import { DAY, HOUR } from '../clock';
import type { Place } from '../places/places';
import { cityAt, isInChina } from '../places/regions';
import { emptyPost } from '../posts/posts';
import { readTable } from '../storage/readTable';
import { addComments } from './addComments';
import { checkInComments, checkInTextsFor } from './checkIns';
import { languageOf } from './createPerson';
import { mediaOf } from './pictures';
import type { Random } from './random';

/**
 * The rows of places.tsv. `slug` is the name of a file in logos/. The first photo is the cover, and the
 * others belong to posts about the place. A place without an owner gets a random one.
 */
export const placeRows = readTable<
  'slug' | 'name' | 'category' | 'description' | 'address' | 'lat' | 'lng' | 'photos' | 'icon' | 'owner'
>(new URL('./places.tsv', import.meta.url)).map(({ photos, category, lat, lng, ...texts }) => {
  const [cover = '', ...guestPhotos] = photos.split(' ');
  return {
    ...texts,
    cover,
    guestPhotos,
    category: PlaceCategory[category.toUpperCase() as keyof typeof PlaceCategory],
    lat: Number(lat),
    lng: Number(lng),
  };
});

/** Creates the places, and posts about them by people from the same region. */
export async function seedPlaces(backend: Backend, people: User[], random: Random): Promise<void> {
  const regionOf = ({ id }: User) => {
    const { lat, lng } = backend.users.presence(id)!;
    return cityAt(lat, lng)?.adminCode;
  };
  for (const row of placeRows) {
    const adminCode = cityAt(row.lat, row.lng)?.adminCode ?? '';
    const locals = people.filter((person) => regionOf(person) === adminCode);
    const owner = people.find(({ profile }) => profile.nickname === row.owner) ?? random.pick(locals);
    const place = createPlace(backend, row, adminCode, owner, random);
    await publishCheckIns(backend, place, row.guestPhotos, locals, people, random);
  }
}

function createPlace(
  { places }: Backend,
  { slug, cover, name, description, address, category, lat, lng }: (typeof placeRows)[number],
  adminCode: string,
  owner: User,
  random: Random,
): Place {
  return places.create({
    name,
    description,
    address,
    category,
    lat,
    lng,
    adminCode,
    owner: owner.id,
    logo: `seed/logos/${slug}.jpg`,
    cover: `seed/photos/${cover}.jpg`,
    phone: random.chance(0.6) ? `021-5550-${1000 + random.below(9000)}` : '',
    wechat: isInChina(adminCode) ? `quon_${slug.replaceAll('-', '_')}` : '',
    contacts: random.chance(0.5) ? [{ type: 'Instagram', id: `quon.${slug}` }] : [],
    status: ClubStatus.NORMAL,
  });
}

/** Publishes posts about visits to a place, with comments and likes. No text or photo is used twice. */
async function publishCheckIns(
  backend: Backend,
  place: Place,
  guestPhotos: string[],
  locals: User[],
  people: User[],
  random: Random,
): Promise<void> {
  const { posts, now } = backend;
  const { zh, en } = checkInTextsFor(place.category);
  const texts = { zh: random.sample(zh, zh.length), en: random.sample(en, en.length) };
  const photos = random.sample(guestPhotos, guestPhotos.length);
  for (const guest of random.sample(locals, 3 + random.below(5))) {
    const at = now() - random.next() ** 1.3 * 30 * DAY - HOUR / 3;
    const language = languageOf(guest);
    const postPhotos = photos.splice(0, 1 + random.below(2));
    const post = posts.publish(
      {
        ...emptyPost,
        author: guest.id,
        content: texts[language].pop() ?? '',
        ...(await mediaOf(postPhotos)),
        address: place.address,
        lat: place.lat,
        lng: place.lng,
        adminCode: place.adminCode,
        clubId: place.id,
        hiddenInMap: guest.id % 2 === 0,
      },
      at,
    );
    const commenters = people.filter((person) => languageOf(person) === language);
    addComments(backend, post, commenters, { language, comments: checkInComments[language] }, random);
    for (const fan of random.sample(people, random.below(20)))
      posts.likes.add(fan.id, post.id, at + random.next() * (now() - at));
  }
}
