import type { User } from '../../accounts/users';
import type { Backend } from '../../backend';
import { DAY, MINUTE } from '../../clock';
import type { Random } from '../random';

/** These people have no chat with the demo accounts, so that blocking them affects no conversation. */
const blocked = ['余杭小赵', '光塔路老猫', 'Ben', 'Emil', '南山南', '小蓝'];
const blocking = ['Elio', '孤岛信号'];
const deletedAccount = '旧号勿扰';
const remarks = { 顾夏: '看展搭子', 'Kevin Tan': 'Kevin (laksa)' };

const album = ['spaniels', 'first-light', 'djembe', 'milky-way-tall', 'snowy-peaks', 'dahlia', 'espresso'];

/** Creates the relations of a demo account. Each list is long enough to need more than one page. */
export function seedCircle(backend: Backend, { id }: User, people: User[], random: Random): void {
  const { relations, visits, users, memberships, now } = backend;
  // Without a membership, there is room for six photos. One place stays free.
  const shown = album.slice(0, memberships.levelOf(id) > 0 ? album.length : 5);
  users.patchProfile(id, { privateAlbum: shown.map((name) => `seed/photos/${name}.jpg`) });
  // Other kinds of contacts stay empty, so that the app asks for them.
  users.patch(id, { contacts: { wechat: `quon_${id}`, xhs: `quon${id}`, instagram: `quon.${id}` } });
  const { follows, blocks, albumGrants } = relations;
  const idOf = (nickname: string) => people.find(({ profile }) => profile.nickname === nickname)!.id;
  const blockedIds = [...blocked, ...blocking].map(idOf);
  const friendly = people
    .map((person) => person.id)
    .filter((other) => other !== id && !blockedIds.includes(other));

  for (const fan of random.sample(friendly, 58)) follows.add(fan, id, now() - random.next() ** 3 * 50 * DAY);
  for (const other of random.sample(friendly, 47)) follows.add(id, other, now() - random.next() * 50 * DAY);
  for (const other of random.sample(friendly, 24))
    albumGrants.add(id, other, now() - random.next() * 30 * DAY);
  for (const other of random.sample(friendly, 9))
    albumGrants.add(other, id, now() - random.next() * 30 * DAY);
  // The lists of followers and followed users contain a deleted account until the app removes it.
  follows.add(idOf(deletedAccount), id);
  follows.add(id, idOf(deletedAccount));
  blocked.forEach((nickname, n) => {
    blocks.add(id, idOf(nickname), now() - (n * 9 + 2) * DAY);
  });
  for (const nickname of blocking) blocks.add(idOf(nickname), id);
  for (const other of blockedIds) {
    follows.remove(id, other);
    follows.remove(other, id);
  }
  for (const [nickname, remark] of Object.entries(remarks)) relations.setRemark(id, idOf(nickname), remark);

  for (const visitor of random.sample(friendly, 64)) {
    visits.add(visitor, id, now() - random.next() ** 3 * 29 * DAY - 2 * MINUTE, random.next() < 0.2);
  }
  visits.markRead(visits.of(id).slice(6));
}
