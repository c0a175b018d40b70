/*
 * Fills an empty backend in a fixed order, from people and relations to posts, places, notices and
 * chats. The first two people become the demo accounts and get extra content. One random generator
 * runs through nearly all steps, so adding or moving a step changes the random choices of those
 * after it.
 */
import type { Backend } from '../backend';
import { seedChats } from './chats';
import { ownPosts } from './demo/posts';
import { seedBelongings } from './demo/seedBelongings';
import { seedCircle } from './demo/seedCircle';
import { seedOwnPosts } from './demo/seedOwnPosts';
import { seedPlaces } from './places';
import { Random } from './random';
import { seedNotices } from './seedNotices';
import { seedPeople } from './seedPeople';
import { seedPosts } from './seedPosts';
import { seedRelations } from './seedRelations';

/** Creates the demo community in a new installation. Existing data isn't changed. */
export async function seed(backend: Backend): Promise<void> {
  if (backend.users.all.size > 0) return;
  await backend.store.batch(async () => {
    const random = new Random(20_26);
    const people = await seedPeople(backend, random);
    seedRelations(backend, people, random);
    const owners = people.slice(0, 2);
    // Must come before the posts, because this creates the blocks that seedOwnPosts respects when
    // it chooses who reacts.
    for (const owner of owners) seedCircle(backend, owner, people, random);
    await seedPosts(backend, people, random);
    for (const [n, owner] of owners.entries())
      await seedOwnPosts(backend, owner, ownPosts[n]!, people, random);
    await seedPlaces(backend, people, random);
    for (const owner of owners) seedNotices(backend, owner);
    seedChats(backend, people);
    seedBelongings(backend, owners[0]!, ['杭州', '上海'], random);
    seedBelongings(backend, owners[1]!, ['东京'], random);
  });
}
