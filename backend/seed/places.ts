import { PlaceCategory } from '@/api/schema/gen/club/v1/club_pb';
import { ClubStatus } from '@/api/schema/gen/search/v1/search_pb';
import type { User } from '../accounts/users';
import type { Backend } from '../backend';
import { DAY, MINUTE } from '../clock';
import type { Language } from '../formatting';
import type { Place } from '../places/places';
import { cityAt, isInChina } from '../places/regions';
import { emptyPost, type Post } from '../posts/posts';
import { readTable } from '../storage/readTable';
import { addComments } from './addComments';
import { checkInComments, checkInTextsFor } from './checkIns';
import { languageOf } from './createPerson';
import type { Draft } from './drafts';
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

/** Creates the places. People from the same region publish posts about their visits. */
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
    const nextDraft = checkInDrafts(place, row.guestPhotos, random);
    for (const guest of random.sample(locals, 3 + random.below(5))) {
      const at = randomVisitTime(backend, random);
      const draft = nextDraft(languageOf(guest));
      const post = await publishCheckIn(backend, place, guest, draft, at);
      addReactions(backend, post, draft, people, random);
    }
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

/** Returns a function that drafts demo posts about the place. Each call uses new texts and photos. */
function checkInDrafts(
  { category }: Place,
  guestPhotos: string[],
  random: Random,
): (language: Language) => Draft {
  const { zh, en } = checkInTextsFor(category);
  const texts = { zh: random.sample(zh, zh.length), en: random.sample(en, en.length) };
  const photos = random.sample(guestPhotos, guestPhotos.length);
  return (language) => ({
    language,
    text: texts[language].pop() ?? '',
    pictures: photos.splice(0, 1 + random.below(2)),
    comments: checkInComments[language],
  });
}

/** A time within the last month, but at least 20 minutes ago. Recent times are more likely than earlier ones. */
const randomVisitTime = ({ now }: Backend, random: Random) =>
  now() - 20 * MINUTE - random.next() ** 1.3 * 30 * DAY;

async function publishCheckIn(
  { posts }: Backend,
  { id: clubId, address, lat, lng, adminCode }: Place,
  guest: User,
  { text, pictures }: Draft,
  at: number,
): Promise<Post> {
  return posts.publish(
    {
      ...emptyPost,
      ...(await mediaOf(pictures)),
      author: guest.id,
      content: text,
      clubId,
      address,
      lat,
      lng,
      adminCode,
      // About half of the posts appear on the map.
      hiddenInMap: guest.id % 2 === 0,
    },
    at,
  );
}

/** Adds likes and comments to a post. Only people who speak the language of the post write comments. */
function addReactions(backend: Backend, post: Post, draft: Draft, people: User[], random: Random): void {
  const commenters = people.filter((person) => languageOf(person) === draft.language);
  addComments(backend, post, commenters, draft, random);
  const age = backend.now() - post.at;
  for (const fan of random.sample(people, random.below(20)))
    backend.posts.likes.add(fan.id, post.id, post.at + random.next() * age);
}
