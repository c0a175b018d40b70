import type { Backend } from '../backend';
import { seedChats } from '../im/seed';
import { seedPlaces } from './places';
import { Random } from './random';
import { seedPeople } from './seedPeople';
import { seedPosts } from './seedPosts';
import { seedRelations } from './seedRelations';

/** Fills a new installation with a community. An existing one stays as it is. */
export async function seed(backend: Backend): Promise<void> {
  if (backend.users.all.size > 0) return;
  const random = new Random(20_26);
  const people = await seedPeople(backend, random);
  seedRelations(backend, people, random);
  await seedPosts(backend, people, random);
  seedPlaces(backend, people, random);
  seedChats(backend, people);
}
