import { readFileSync } from 'node:fs';
import { PlaceCategory } from '@/api/schema/gen/club/v1/club_pb';
import { PostReplyPerm, PostStatus, PostVisible } from '@/api/schema/gen/feed/v1/feed_pb';
import { ClubStatus } from '@/api/schema/gen/search/v1/search_pb';
import type { User } from '../accounts/users';
import type { Backend } from '../backend';
import { day, hour } from '../clock';
import type { Club } from '../places/clubs';
import { cityAt } from '../places/regions';
import { aboutCheckIns, checkIns } from './checkIns';
import type { Random } from './random';
import { addComments, languageOf, mediaOf } from './seedPosts';

/**
 * The rows of places.tsv. `slug` is the name of a file in logos/. The first photo is the cover, and the others belong
 * to posts about the place. A place without an owner gets a random one.
 */
export const places = readFileSync(new URL('./places.tsv', import.meta.url), 'utf8')
  .trimEnd()
  .split('\n')
  .slice(1)
  .map((line) => {
    const [slug = '', name = '', category = '', description = '', address = '', ...rest] = line.split('\t');
    const [lat, lng, photos = '', icon = '', owner = ''] = rest;
    const [cover = '', ...guestPhotos] = photos.split(' ');
    return {
      slug,
      name,
      description,
      address,
      cover,
      guestPhotos,
      icon,
      owner,
      category: PlaceCategory[category.toUpperCase() as keyof typeof PlaceCategory],
      lat: Number(lat),
      lng: Number(lng),
    };
  });

/** Puts the places on the map, and publishes posts about them by people from the same region. */
export async function seedPlaces(backend: Backend, people: User[], random: Random) {
  const { clubs, posts, users, now } = backend;
  const cityOf = ({ id }: User) => {
    const { lat, lng } = users.presence(id)!;
    return cityAt(lat, lng)?.adminCode;
  };
  for (const { slug, cover, guestPhotos, owner, icon: _, ...place } of places) {
    const adminCode = cityAt(place.lat, place.lng)?.adminCode ?? '';
    const locals = people.filter((person) => cityOf(person) === adminCode);
    const host = people.find(({ profile }) => profile.nickname === owner) ?? random.pick(locals);
    const club = clubs.create({
      ...place,
      adminCode,
      owner: host.id,
      logo: `seed/logos/${slug}.jpg`,
      cover: `seed/photos/${cover}.jpg`,
      phone: random.next() < 0.6 ? `021-5550-${1000 + random.below(9000)}` : '',
      // China's provinces have longer codes than other countries.
      wechat: adminCode.length === 6 ? `quon_${slug.replaceAll('-', '_')}` : '',
      contacts: random.next() < 0.5 ? [{ type: 'Instagram', id: `quon.${slug}` }] : [],
      status: ClubStatus.NORMAL,
    });
    const { zh, en } = checkIns[place.category];
    // Each text and each photo is used only once.
    const words = { zh: random.sample(zh, zh.length), en: random.sample(en, en.length) };
    const photos = random.sample(guestPhotos, guestPhotos.length);
    for (const guest of random.sample(locals, 3 + random.below(5))) {
      const at = now() - random.next() ** 1.3 * 30 * day - hour / 3;
      const language = languageOf(guest);
      const taken = photos.splice(0, 1 + random.below(2));
      const post = posts.publish(await checkIn(club, guest, words[language].pop() ?? '', taken), at);
      const others = people.filter((person) => languageOf(person) === language);
      addComments(backend, post, others, { language, comments: aboutCheckIns[language] }, random);
      for (const fan of random.sample(people, random.below(20))) {
        posts.likes.add(fan.id, post.id, at + random.next() * (now() - at));
      }
    }
  }
}

/** A post about a visit to the place. */
async function checkIn(
  { id, lat, lng, address, adminCode }: Club,
  guest: User,
  content: string,
  photos: string[],
) {
  return {
    author: guest.id,
    content,
    mentions: {},
    ...(await mediaOf(photos)),
    address,
    lat,
    lng,
    adminCode,
    clubId: id,
    hiddenInMap: guest.id % 2 === 0,
    sourceId: 0,
    visible: PostVisible.PUBLIC,
    replyPerm: PostReplyPerm.UNLIMITED,
    freeDownload: true,
    status: PostStatus.NORMAL,
  };
}
