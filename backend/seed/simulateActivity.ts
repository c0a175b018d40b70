import { imUidOf, type User } from '../accounts/users';
import type { Backend } from '../backend';
import { DAY, MINUTE, SECOND } from '../clock';
import { textContent } from '../im/textContent';
import { isHighlighted } from '../payments/sparkles';
import { runEvery } from '../runEvery';
import { Random } from './random';

const ACTIVITY_INTERVAL_MS = 4 * MINUTE;
const VISIT_INTERVAL_MS = 20 * SECOND;
const RUNNING_SPARKLES = 26;
/** How many of the running Sparkles (paid boosts) last a whole day. The app highlights these. */
const LONG_SPARKLES = 6;

/**
 * Simulates the activity of the demo users. They go online, buy Sparkles (paid boosts), visit other users and
 * write messages.
 */
export function simulateActivity(backend: Backend): void {
  const random = new Random(backend.now() % 1_000_000);
  const updateActivity = () => {
    goOnline(backend, random);
    startSparkles(backend, random);
  };
  updateActivity();
  runEvery(ACTIVITY_INTERVAL_MS, updateActivity);
  runEvery(VISIT_INTERVAL_MS, () => visitSparkles(backend, random));
}

/** Lets almost half of the demo users go online. */
function goOnline(backend: Backend, random: Random): void {
  const { users, now } = backend;
  const people = bots(backend);
  for (const { id } of random.sample(people, Math.floor(people.length * 0.45))) {
    users.setPresence(id, now() - random.below(3 * MINUTE));
  }
}

/** Starts Sparkles (paid boosts) of demo users until enough are running. */
function startSparkles(backend: Backend, random: Random): void {
  const { sparkles } = backend;
  const missing = Math.max(RUNNING_SPARKLES - sparkles.running().length, 0);
  for (const { id } of random.sample(bots(backend), missing)) {
    const hasEnoughLong = sparkles.running().filter(isHighlighted).length >= LONG_SPARKLES;
    const durationMs = hasEnoughLong ? (30 + random.below(90)) * MINUTE : DAY;
    if (!sparkles.runningOf(id)) sparkles.start(id, '', durationMs);
  }
}

/** Texts with which demo users start a chat. */
const openings = {
  zh: ['刚在呼唤里看到你，你也喜欢爬山？', '呼唤里的你笑得很好看，嗨～', '离我不远诶，周末有空喝咖啡吗'],
  en: [
    'Just saw your Sparkle. Are you into hiking, too?',
    'Hi! Your Sparkle worked.',
    'Looks like you’re nearby. Coffee this weekend?',
  ],
};

/**
 * Lets demo users visit real users who have a running Sparkle (a paid boost). Sometimes the visitors also
 * send a message.
 */
function visitSparkles(backend: Backend, random: Random): void {
  const { sparkles, visits, users, messenger } = backend;
  const hosts = sparkles.running().filter(({ userId }) => !messenger.bots.has(imUidOf(userId)));
  for (const sparkle of hosts) {
    const { userId: host } = sparkle;
    const viewers = random.sample(bots(backend), random.below(6));
    for (const { id } of viewers) sparkles.addViewer(sparkle, id);
    for (const { id: visitor } of viewers.slice(0, random.below(3))) {
      visits.record(visitor, host);
      if (!random.chance(0.15)) continue;
      const text = random.pick(openings[users.presence(host)?.language ?? 'zh']);
      messenger.sendAs(imUidOf(visitor), imUidOf(host), textContent(text));
    }
  }
}

const bots = ({ users, messenger }: Backend): User[] =>
  [...users.all.values()].filter(({ id }) => messenger.bots.has(imUidOf(id)));
