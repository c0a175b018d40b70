import type { Backend } from '../backend';
import { day, hour } from '../clock';
import type { User } from '../users';
import type { Random } from './random';

/** Who follows whom, and who looked at the demo accounts lately. People of one city know each other. */
export function seedRelations(backend: Backend, people: User[], random: Random): void {
  const { relations, visits, purses, now } = backend;
  const demo = people.slice(0, 2);
  const near = ({ profile }: User) => people.filter((other) => other.profile.district === profile.district);
  for (const person of people) {
    const known = [...random.some(near(person), 6), ...random.some(people, 4 + random.below(8))];
    for (const { id } of known) {
      if (id !== person.id) relations.follows.add(person.id, id, now() - random.below(60 * day));
    }
  }
  for (const { id: host } of demo) {
    for (const { id: visitor } of random.some(people, 18)) {
      if (visitor !== host) visits.add(visitor, host, now() - random.next() ** 2 * 20 * day - hour / 4);
    }
    purses.move(host, 49, { zh: '充值火花', en: 'Sparks bought' });
    purses.move(host, -6, { zh: '极速呼唤', en: 'Sparkle' });
  }
}
