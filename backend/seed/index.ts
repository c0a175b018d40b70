import type { Backend } from '../backend';
import { seedChats } from './chats';
import { seedPlaces } from './places';
import { Random } from './random';
import { seedNotices } from './seedNotices';
import { seedPeople } from './seedPeople';
import { seedPosts } from './seedPosts';
import { seedRelations } from './seedRelations';

/** Fills a new installation with a community. An existing one stays as it is. */
export async function seed(backend: Backend): Promise<void> {
  if (backend.users.all.size > 0) return;
  await backend.store.together(async () => {
    const random = new Random(20_26);
    const people = await seedPeople(backend, random);
    seedRelations(backend, people, random);
    await seedPosts(backend, people, random);
    seedPlaces(backend, people, random);
    for (const owner of people.slice(0, 2)) seedNotices(backend, owner);
    seedChats(backend, people);
  });
}
