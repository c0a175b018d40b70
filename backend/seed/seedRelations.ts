/*
 * Gives each person a random set of follows, dated within the last 60 days and drawn partly from
 * their own district.
 */
import type { User } from '../accounts/users';
import type { Backend } from '../backend';
import { DAY } from '../clock';
import type { Random } from './random';

/** Lets people follow each other, especially if they live in the same city. */
export function seedRelations({ relations, now }: Backend, people: User[], random: Random): void {
  const near = ({ profile }: User) => people.filter((other) => other.profile.district === profile.district);
  for (const person of people) {
    // Both samples can contain the person, who is skipped below, or the same neighbour twice.
    const known = [...random.sample(near(person), 6), ...random.sample(people, 4 + random.below(8))];
    for (const { id } of known) {
      if (id !== person.id) relations.follows.add(person.id, id, now() - random.below(60 * DAY));
    }
  }
}
