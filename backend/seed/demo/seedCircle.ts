import type { User } from '../../accounts/users';
import type { Backend } from '../../backend';
import { day, minute } from '../../clock';
import type { Random } from '../random';

/** They stand in no chat of a demo account, so that blocking them tears nothing apart. */
const blocked = ['余杭小赵', '光塔路老猫', 'Ben', 'Emil', '南山南', '小蓝'];
const blocking = ['Elio', '孤岛信号'];
const left = '旧号勿扰';
const remarks = { 顾夏: '看展搭子', 'Kevin Tan': 'Kevin (laksa)' };

const album = ['spaniels', 'first-light', 'djembe', 'milky-way-tall', 'snowy-peaks', 'dahlia', 'espresso'];

/** The people around a demo account: enough of every kind that each list has more than one page. */
export function seedCircle(backend: Backend, { id }: User, people: User[], random: Random): void {
  const { relations, visits, users, memberships, now } = backend;
  // Others have room for six.
  const shown = album.slice(0, memberships.levelOf(id) > 0 ? album.length : 5);
  users.patchProfile(id, { privateAlbum: shown.map((name) => `seed/photos/${name}.jpg`) });
  // Some kinds stay empty: their cards ask for them.
  users.patch(id, { contacts: { wechat: `quon_${id}`, xhs: `quon${id}`, instagram: `quon.${id}` } });
  const { follows, blocks, albumGrants } = relations;
  const idOf = (nickname: string) => people.find(({ profile }) => profile.nickname === nickname)!.id;
  const apart = [...blocked, ...blocking].map(idOf);
  const friendly = people
    .map((person) => person.id)
    .filter((other) => other !== id && !apart.includes(other));

  for (const fan of random.some(friendly, 58)) follows.add(fan, id, now() - random.next() ** 3 * 50 * day);
  for (const other of random.some(friendly, 47)) follows.add(id, other, now() - random.next() * 50 * day);
  for (const other of random.some(friendly, 24)) albumGrants.add(id, other, now() - random.next() * 30 * day);
  for (const other of random.some(friendly, 9)) albumGrants.add(other, id, now() - random.next() * 30 * day);
  // Somebody who has deleted his account stands in both lists until the client takes him off.
  follows.add(idOf(left), id);
  follows.add(id, idOf(left));
  blocked.forEach((nickname, n) => {
    blocks.add(id, idOf(nickname), now() - (n * 9 + 2) * day);
  });
  for (const nickname of blocking) blocks.add(idOf(nickname), id);
  for (const other of apart) {
    follows.remove(id, other);
    follows.remove(other, id);
  }
  for (const [nickname, remark] of Object.entries(remarks)) relations.setRemark(id, idOf(nickname), remark);

  for (const visitor of random.some(friendly, 64)) {
    visits.add(visitor, id, now() - random.next() ** 3 * 29 * day - 2 * minute, random.next() < 0.2);
  }
  visits.markRead(visits.of(id).slice(6));
}
