/*
 * Simulates activity among the seed people, once at the start and then every 4 minutes. Each pass
 * marks some people as recently seen, tops up the running Sparkles, and sends visitors to others
 * who have one running.
 */
import type { Backend } from '../backend';
import { minute } from '../clock';
import { imUidOf, type User } from '../users';
import { Random } from './random';

const changeEvery = 4 * minute;
const runningSparkles = 26;

/** Lets the seed people come and go, look around and shine, so that the community lives however old it is. */
export function live(backend: Backend): NodeJS.Timeout {
  const random = new Random(backend.now() % 1_000_000);
  const pass = () => changeShift(backend, random);
  pass();
  // `unref` keeps this timer from holding the process open.
  return setInterval(pass, changeEvery).unref();
}

function changeShift(backend: Backend, random: Random): void {
  const { users, messenger, sparkles, now } = backend;
  const people = [...users.all.values()].filter(({ id }) => messenger.characters.has(imUidOf(id)));
  for (const { id } of random.some(people, Math.floor(people.length * 0.45))) {
    users.seen(id, now() - random.below(3 * minute), 0, 0);
  }
  // Fills up to 26: with 20 running, six people are drawn. Anyone who already has a Sparkle is
  // skipped, so a pass may fall short.
  for (const { id } of random.some(people, runningSparkles - sparkles.running().length)) {
    if (!sparkles.runningOf(id)) sparkles.start(id, '', (30 + random.below(90)) * minute);
  }
  visitSomebodyWhoShines(backend, people, random);
}

/** Whoever pays to be seen is seen. */
function visitSomebodyWhoShines({ sparkles, visits }: Backend, people: User[], random: Random): void {
  // Only hosts outside the seed people get these visits.
  const hosts = sparkles.running().filter(({ userId }) => !people.some(({ id }) => id === userId));
  for (const { userId: host } of hosts) {
    for (const { id: visitor } of random.some(people, 1 + random.below(3))) {
      visits.record(visitor, host);
    }
  }
}
