import type { User } from '../../accounts/users';
import type { Backend } from '../../backend';
import { DAY, MINUTE } from '../../clock';
import type { Random } from '../random';
import { userNamed } from '../userNamed';

/** These people have no chat with the demo accounts, so that blocking them affects no conversation. */
const blocked = ['余杭小赵', '光塔路老猫', 'Ben', 'Emil', '南山南', '小蓝'];
const blocking = ['Elio', '孤岛信号'];
const deletedAccount = '旧号勿扰';
const remarks = { 顾夏: '看展搭子', 'Kevin Tan': 'Kevin (laksa)' };

const album = ['spaniels', 'first-light', 'djembe', 'milky-way-tall', 'snowy-peaks', 'dahlia', 'espresso'];

/** Fills a demo account's profile, and creates its relations and visitors. */
export function seedCircle(backend: Backend, owner: User, people: User[], random: Random): void {
  fillProfile(backend, owner.id);
  const idOf = (nickname: string) => userNamed(backend, nickname).id;
  const blockedIds = [...blocked, ...blocking].map(idOf);
  const friendlyIds = people.map(({ id }) => id).filter((id) => id !== owner.id && !blockedIds.includes(id));
  addFriends(backend, owner.id, friendlyIds, random);
  addSpecialRelations(backend, owner.id, idOf);
  addVisitors(backend, owner.id, friendlyIds, random);
}

function fillProfile({ users, memberships }: Backend, id: number): void {
  // Without a membership, an album has room for six photos. Fill only five, so that users can add one.
  const shown = album.slice(0, memberships.levelOf(id) > 0 ? album.length : 5);
  users.patchProfile(id, { privateAlbum: shown.map((name) => `seed/photos/${name}.jpg`) });
  // Other kinds of contacts stay empty, so that the app asks for them.
  users.patch(id, { contacts: { wechat: `quon_${id}`, xhs: `quon${id}`, instagram: `quon.${id}` } });
}

/**
 * A random time span of up to `maxDays`. Half of these time spans are shorter than an eighth of `maxDays`.
 */
const mostlyShortTime = (random: Random, maxDays: number) => random.next() ** 3 * maxDays * DAY;

/**
 * Adds followers, followed users and album permissions. There are so many that most lists have more than one
 * page. Most of the followers are recent.
 */
function addFriends({ relations, now }: Backend, id: number, friendlyIds: number[], random: Random): void {
  const { follows, albumGrants } = relations;
  for (const fan of random.sample(friendlyIds, 58)) follows.add(fan, id, now() - mostlyShortTime(random, 50));
  for (const other of random.sample(friendlyIds, 47))
    follows.add(id, other, now() - random.next() * 50 * DAY);
  for (const other of random.sample(friendlyIds, 24))
    albumGrants.add(id, other, now() - random.next() * 30 * DAY);
  for (const other of random.sample(friendlyIds, 9))
    albumGrants.add(other, id, now() - random.next() * 30 * DAY);
}

/** Adds blocks, aliases, and a deleted account. */
function addSpecialRelations(
  { relations, now }: Backend,
  id: number,
  idOf: (nickname: string) => number,
): void {
  const { follows, blocks } = relations;
  // The lists of followers and followed users contain a deleted account until the app removes it.
  follows.add(idOf(deletedAccount), id);
  follows.add(id, idOf(deletedAccount));
  for (const [n, nickname] of blocked.entries()) blocks.add(id, idOf(nickname), now() - (n * 9 + 2) * DAY);
  for (const nickname of blocking) blocks.add(idOf(nickname), id);
  for (const nickname of [...blocked, ...blocking]) {
    follows.remove(id, idOf(nickname));
    follows.remove(idOf(nickname), id);
  }
  for (const [nickname, remark] of Object.entries(remarks)) relations.setRemark(id, idOf(nickname), remark);
}

const UNREAD_VISITS = 6;

function addVisitors({ visits, now }: Backend, id: number, friendlyIds: number[], random: Random): void {
  for (const visitor of random.sample(friendlyIds, 64)) {
    const at = now() - mostlyShortTime(random, 29) - 2 * MINUTE;
    const byPin = random.chance(0.2);
    visits.add(visitor, id, at, byPin);
  }
  visits.markRead(visits.of(id).slice(UNREAD_VISITS));
}
