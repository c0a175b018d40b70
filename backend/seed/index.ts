import type { Backend } from '../backend';
import { seedChats } from '../im/seed';
import { Random } from './random';
import { seedPeople } from './seedPeople';

/** Fills a new installation with a community. An existing one stays as it is. */
export async function seed(backend: Backend): Promise<void> {
  if (backend.users.all.size > 0) return;
  const random = new Random(20_26);
  const people = await seedPeople(backend, random);
  seedChats(backend, people);
}
