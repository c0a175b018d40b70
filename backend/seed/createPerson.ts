import { BodyType, FaceAuthStatus } from '@/api/schema/gen/user/v1/user_pb';
import { membersOnly } from '@/settings/switches/membersOnly';
import type { User } from '../accounts/users';
import type { Backend } from '../backend';
import { DAY, MINUTE } from '../clock';
import type { Language } from '../formatting';
import { findCity, type Position } from '../places/regions';
import type { SeedPerson } from './people';
import type { Random } from './random';

/** Ids of languages in profiles. */
const languageIds: Record<Language, number> = { zh: 143, en: 43 };

/** The language in which a person writes posts and comments. */
export const languageOf = ({ profile }: User): Language =>
  profile.language[0] === languageIds.en ? 'en' : 'zh';

const photos = [
  'spaniels',
  'first-light',
  'wine-table',
  'brook-steps',
  'djembe',
  'dandelion-close',
  'snowy-peaks',
];
const backgrounds = [
  'milky-way-tall',
  'autumn-hills',
  'forest-brook',
  'mountain-path',
  'sunset-hill',
  'dandelions',
];

/** Creates a user with a complete profile who was at this place within the last two days. */
export function createPerson(
  backend: Backend,
  person: SeedPerson,
  account: Pick<User, 'phone' | 'password'>,
  place: Position,
  random: Random,
): User {
  const { users, now } = backend;
  const { id } = users.create(now() - (20 + random.below(900)) * DAY, {
    ...account,
    profileComplete: true,
    contacts: contactsOf(person, random),
  });
  users.setPresence(id, now() - random.below(3000) * MINUTE, place);
  for (const mark of person.marks) markPerson(backend, id, mark, random);
  const { profile } = users.patchProfile(id, profileOf(person, random));
  return users.patch(id, { checkedAvatar: profile.avatar });
}

/** A person in people.tsv can have these marks. Each mark turns on the given settings. */
const markedSettings: Record<string, Partial<User['settings']>> = {
  'open-album': { openPrivateAlbum: true },
  'guarded-album': { preventSaveAvatarAlbum: true },
  'hidden-likes': { HiddenLikingList: true },
  'hidden-distance': { hiddenLocation: true },
  'hidden-online': { hiddenOnline: true },
};
const markedPrivacy: Record<string, Partial<User['privacy']>> = {
  incognito: { StealthMode: true },
  'verified-only': { onlyAcceptVerifiedUserMsg: true },
  'one-message': { onlyOneMsgFromStranger: true },
};

/**
 * Applies a person's mark from people.tsv. `vip1` to `vip3` start a membership, `pin:CITY` adds a pin (an
 * extra position on the map), and `left` deletes the account. Any other mark is the name of a setting.
 */
function markPerson(backend: Backend, id: number, mark: string, random: Random): void {
  const { users, memberships, pins, now } = backend;
  const [name = '', city = ''] = mark.split(':');
  switch (name) {
    case 'verified':
      users.patch(id, { faceStatus: FaceAuthStatus.FaceAuthStatus_Success });
      break;
    case 'left':
      // This account was deleted three days ago. It stays in other users' lists until their apps remove it.
      users.patch(id, { deletedAt: now() - 3 * DAY });
      break;
    case 'vip1':
    case 'vip2':
    case 'vip3': {
      const level = Number(name.slice('vip'.length));
      memberships.extend(id, { months: 2 + random.below(10), level, product: `Quon_vip_auto_${level}` });
      break;
    }
    case 'pin':
      pins.change(id, pins.add(id).number, { ...randomPositionIn(city, random), valid: true });
      break;
    case 'photo':
    case 'long-hair':
      // These marks only change the avatar: see `profileOf` and drawFaces.ts.
      break;
    default:
      if (!markedSettings[name] && !markedPrivacy[name]) throw new Error(`Unknown mark "${mark}"`);
      turnOnSettings(backend, id, { ...markedSettings[name] }, { ...markedPrivacy[name] });
  }
}

/** Turns settings on, and starts a membership if the settings require one. */
function turnOnSettings(
  { users, memberships }: Backend,
  id: number,
  settings: Partial<User['settings']>,
  privacy: Partial<User['privacy']>,
): void {
  const user = users.getExisting(id);
  users.patch(id, {
    settings: { ...user.settings, ...settings },
    privacy: { ...user.privacy, ...privacy },
  });
  const needsMembership = Object.keys({ ...settings, ...privacy }).some((name) => membersOnly.has(name));
  if (needsMembership && !memberships.levelOf(id))
    memberships.extend(id, { months: 12, level: 1, product: 'Quon_vip_auto_1' });
}

function contactsOf({ face, language }: SeedPerson, random: Random): Record<string, string> {
  const kinds = language === 'zh' ? ['wechat', 'xhs', 'weibo', 'bili', 'qq'] : ['instagram', 'x', 'facebook'];
  return Object.fromEntries(random.sample(kinds, random.below(4)).map((kind) => [kind, `quon_${face}`]));
}

/** A position near the center of a city, which must be in cities.tsv. */
export function randomPositionIn(name: string, random: Random): Position {
  const { lat, lng } = findCity(name)!;
  /** At most 0.08 degrees, which is nine kilometers. Most people are closer to the center. */
  const randomOffset = () => (random.next() - 0.5) * 0.16 * random.next();
  return { lat: lat + randomOffset(), lng: lng + randomOffset() };
}

function bodyTypeOf({ weight, height }: SeedPerson): BodyType {
  if (!weight || !height) return BodyType.HiddenBodyType;
  const bodyMassIndex = weight / (height / 100) ** 2;
  if (bodyMassIndex < 20.5) return BodyType.Thin;
  if (bodyMassIndex < 23) return BodyType.AverageBuild;
  if (bodyMassIndex < 24.5) return BodyType.LeanMuscular;
  return BodyType.Muscle;
}

/** The profile from people.tsv. Random ids fill the fields that the table doesn't have. */
function profileOf(person: SeedPerson, random: Random): Partial<User['profile']> {
  const home = findCity(person.hometown);
  const city = findCity(person.city);
  const photo = person.marks.find((mark) => mark.startsWith('photo:'))?.slice('photo:'.length);
  return {
    nickname: person.nickname,
    avatar: photo ? `seed/photos/${photo}.jpg` : `seed/faces/${person.face}.jpg`,
    isFace: !photo,
    intro: person.intro,
    birthday: person.birthday,
    height: person.height,
    weight: person.weight,
    role: person.role,
    district: person.city,
    districtCode: city?.code ?? '',
    hometown: person.hometown,
    hometownCode: home?.code ?? '',
    bodyType: bodyTypeOf(person),
    bloodType: random.below(5),
    industry: random.below(15),
    relationship: random.pick([0, 1, 1, 1, 2, 4]),
    friendshipPurpose: random.sample([1, 2, 3, 4, 5], 1 + random.below(3)).sort(),
    language: random.pick(
      person.language === 'zh'
        ? [[languageIds.zh], [languageIds.zh, languageIds.en]]
        : [[languageIds.en], [languageIds.en, languageIds.zh]],
    ),
    likeBodyType: random.sample([1, 2, 3, 4], 1 + random.below(2)).sort(),
    mbti: random.below(17),
    backgroundImage: `seed/photos/${random.pick(backgrounds)}.jpg`,
    privateAlbum: random.sample(photos, random.below(5)).map((photo) => `seed/photos/${photo}.jpg`),
  };
}
