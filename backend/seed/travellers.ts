import type { Backend } from '../backend';
import { second } from '../clock';
import { cityAt, distanceKm, isPosition } from '../regions';
import { imUidOf, type Presence } from '../users';
import { Random } from './random';

const nearKm = 40;
const companions = 14;
const shops = 4;

/**
 * Wherever somebody opens the app for the first time, the map shall not be empty: seed people from far away
 * travel there, with their latest posts and a few places. Each travels once.
 */
export function welcomeEverywhere(backend: Backend): NodeJS.Timeout {
  const known = new Map<number, string>();
  return setInterval(() => {
    for (const { id } of backend.users.all.values()) {
      const seen = backend.users.presence(id);
      const area = seen && `${Math.round(seen.lat * 2)} ${Math.round(seen.lng * 2)}`;
      if (!area || known.get(id) === area || !isPosition(seen)) continue;
      known.set(id, area);
      const isSomebody = !backend.messenger.characters.has(imUidOf(id));
      if (isSomebody && isLonely(backend, seen)) travelTo(backend, seen);
    }
  }, second).unref();
}

function isLonely({ users }: Backend, here: Presence): boolean {
  const others = [...users.all.values()].filter(({ id }) => {
    const there = users.presence(id);
    return there !== undefined && distanceKm(here, there) < nearKm;
  });
  return others.length < 5;
}

function travelTo(backend: Backend, here: Presence): void {
  const { users, posts, clubs, store, now, messenger } = backend;
  const travelled = store.collection<object>('travelled');
  const random = new Random(Math.round(here.lat * 1000));
  const near = () => ({
    lat: here.lat + (random.next() - 0.5) * 0.08,
    lng: here.lng + (random.next() - 0.5) * 0.1,
  });
  const adminCode = cityAt(here.lat, here.lng)?.adminCode ?? '';
  // The last ones of the seed live furthest from its centre.
  const people = [...users.all.values()].reverse().filter(({ id }) => {
    return messenger.characters.has(imUidOf(id)) && !travelled.has(id);
  });
  for (const { id } of people.slice(0, companions)) {
    travelled.put(id, {});
    const { lat, lng } = near();
    users.seen(id, now(), lat, lng);
    for (const post of posts.of(id).slice(0, 3)) {
      posts.all.patch(post.id, { adminCode, ...(isPosition(post) && { lat, lng, address: '' }) });
    }
  }
  const movable = clubs
    .open()
    .reverse()
    .filter(({ id }) => !travelled.has(`club ${id}`));
  for (const { id } of movable.slice(0, shops)) {
    travelled.put(`club ${id}`, {});
    clubs.all.patch(id, { ...near(), adminCode, address: cityAt(here.lat, here.lng)?.name ?? '' });
  }
}
