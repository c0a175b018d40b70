import { randomBytes } from 'node:crypto';
import { FaceAuthStatus } from '@/api/schema/gen/user/v1/user_pb';
import type { Backend } from '../backend';
import { day, minute } from '../clock';
import { demoAccounts, testAccounts } from '../demoAccounts';
import { hashPassword } from '../passwords';
import { findCity } from '../regions';
import { serviceUserId, systemUserId, type User } from '../users';
import { people, type SeedPerson } from './people';
import type { Random } from './random';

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

/** Signs everybody up, those with a known password first. */
export async function seedPeople(backend: Backend, random: Random): Promise<User[]> {
  const { users, now } = backend;
  const nobodysPassword = await hashPassword(randomBytes(16).toString('hex'));
  const accounts = await Promise.all(
    [...demoAccounts, ...testAccounts].map(async ({ phone, password }) => ({
      phone,
      password: await hashPassword(password),
    })),
  );
  const seeded = people.map((person, n) => {
    const { phone, password } = accounts[n] ?? {
      phone: `139${10_000_000 + n * 7919}`,
      password: nobodysPassword,
    };
    const user = users.create(now() - (20 + random.below(900)) * day, {
      phone,
      password,
      profileComplete: true,
      faceStatus: person.verified
        ? FaceAuthStatus.FaceAuthStatus_Success
        : FaceAuthStatus.FaceAuthStatus_UnVerified,
    });
    if (person.vip)
      backend.memberships.extend(user.id, 2 + random.below(10), person.vip, `Quon_vip_auto_${person.vip}`);
    settle(backend, user.id, person, random);
    return users.patchProfile(user.id, profileOf(person, random));
  });
  for (const [id, nickname] of [
    [serviceUserId, '服务消息'],
    [systemUserId, '审核通知'],
  ] as const) {
    const service = users.create(now() - 1000 * day, {
      id,
      profileComplete: true,
      password: nobodysPassword,
    });
    const { hiddenMap, hiddenNearby, hiddenIncity } = {
      hiddenMap: true,
      hiddenNearby: true,
      hiddenIncity: true,
    };
    users.patch(id, { settings: { ...service.settings, hiddenMap, hiddenNearby, hiddenIncity } });
    users.patchProfile(id, { nickname });
  }
  return seeded;
}

/** Somewhere in the person's city, a few kilometres around its centre. */
function settle({ users, now }: Backend, userId: number, { city }: SeedPerson, random: Random): void {
  const { lat, lng } = findCity(city)!;
  const off = () => (random.next() - 0.5) * 0.16 * random.next();
  users.seen(userId, now() - random.below(3000) * minute, lat + off(), lng + off());
}

function profileOf(person: SeedPerson, random: Random): Partial<User['profile']> {
  const home = findCity(person.hometown);
  const city = findCity(person.city);
  const wide = person.weight / (person.height / 100) ** 2;
  return {
    nickname: person.nickname,
    avatar: `seed/faces/${person.face}.jpg`,
    isFace: true,
    intro: person.intro,
    birthday: person.birthday,
    height: person.height,
    weight: person.weight,
    role: person.role,
    district: person.city,
    districtCode: city?.code ?? '',
    hometown: person.hometown,
    hometownCode: home?.code ?? '',
    bodyType: wide < 20.5 ? 1 : wide < 23 ? 2 : wide < 24.5 ? 3 : 4,
    bloodType: random.below(5),
    industry: random.below(15),
    relationship: random.pick([0, 1, 1, 1, 2, 4]),
    friendshipPurpose: random.some([1, 2, 3, 4, 5], 1 + random.below(3)).sort(),
    language: person.language === 'zh' ? random.pick([[143], [143, 43]]) : random.pick([[43], [43, 143]]),
    likeBodyType: random.some([1, 2, 3, 4], 1 + random.below(2)).sort(),
    mbti: random.below(17),
    backgroundImage: `seed/photos/${random.pick(backgrounds)}.jpg`,
    privateAlbum: random.some(photos, random.below(5)).map((photo) => `seed/photos/${photo}.jpg`),
  };
}
