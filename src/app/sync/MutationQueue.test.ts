import { Code, ConnectError } from '@connectrpc/connect';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { fakeApi } from '@/api/client/fakeApi';
import { Post, PostVisible } from '@/api/schema/gen/feed/v1/feed_pb';
import { User as ImUser } from '@/api/schema/gen/im/v1/im_pb';
import { Blacklist, Relation } from '@/api/schema/gen/sns/v1/sns_pb';
import { User } from '@/api/schema/gen/user/v1/user_pb';
import { FROM_CACHE, nextTimestamp } from './logicalClock';
import { MutationQueue } from './MutationQueue';

const POST = 1;
const MIND_MADE_UP = 2000;
const LOOK_AGAIN = 3000;

type Answer = 'yes' | 'no' | 'lost' | 'later';

/** A phone that can be killed, and a server that hears everything and answers as planned, else with yes. */
function start(...plan: Answer[]) {
  const heard: string[] = [];
  const open: (() => void)[] = [];
  const hear = (what: string) => async () => {
    heard.push(what);
    const answer = plan.shift() ?? 'yes';
    if (answer === 'no') throw new ConnectError('不行', Code.FailedPrecondition);
    if (answer === 'lost') throw new ConnectError('', Code.Unavailable);
    if (answer === 'later') await new Promise<void>((resolve) => open.push(resolve));
    return {};
  };
  const { toasts } = fakeApi((router) => {
    router.service(Post, { likePost: hear('like'), dislikePost: hear('unlike') });
    router.service(Relation, { follow: hear('follow') });
    router.service(Blacklist, { add: hear('block'), delete: hear('unblock') });
    router.service(ImUser, { addBlacklist: hear('block messages') });
    router.service(User, {
      getInfo: () => ({ privateAlbum: ['ui/one.jpg'] }),
      updateAlbum: hear('album'),
      updateInfo: hear('profile'),
      updateBackground: hear('cover'),
    });
  });
  const phone = { kept: '[]', answered: '[]' };
  const run = () => {
    const shown: unknown[] = [];
    const noteOf = (name: keyof typeof phone) => ({
      kept: JSON.parse(phone[name]),
      keep(value: unknown) {
        phone[name] = JSON.stringify(value);
      },
    });
    const leaving = new AbortController();
    const mutationQueue = new MutationQueue(noteOf('kept'), noteOf('answered'), undefined, leaving.signal);
    const leave = () => {
      const told = mutationQueue.end();
      leaving.abort();
      return told;
    };
    mutationQueue.subscribe('like', (_, like) => shown.push(like));
    const tap = (like: boolean) => void mutationQueue.mutate('like', POST, like, !like, MIND_MADE_UP);
    return { choices: mutationQueue, shown, tap, leave };
  };
  return { ...run(), restart: run, phone, heard, toasts, answer: () => open.shift()!() };
}

const pass = (time: number) => vi.advanceTimersByTimeAsync(time);

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

it('a burst of taps costs one call, and none when it ends where it began', async () => {
  const { tap, heard, phone } = start();
  for (const like of [true, false, true]) tap(like);
  await pass(MIND_MADE_UP);
  expect(heard).toEqual(['like']);
  for (const like of [false, true]) tap(like);
  await pass(MIND_MADE_UP);
  expect([heard, phone.kept]).toEqual([['like'], '[]']);
});

it('a choice outlives the app that is killed right after the tap, and goes back when the next run hears no', async () => {
  const { tap, restart, heard, toasts } = start('no');
  tap(true);
  vi.clearAllTimers();
  const { choices: mutationQueue, shown } = restart();
  expect(mutationQueue.reconcile('like', POST, false, nextTimestamp())).toBe(true);
  await mutationQueue.flush();
  expect([heard, shown, toasts]).toEqual([['like'], [true, false], ['不行']]);
  expect(restart().shown).toEqual([]);
});

it('a chat that was read is written down at once, and a thousand of them together', async () => {
  start();
  const keep = vi.fn<(open: unknown[]) => void>();
  const mutationQueue = new MutationQueue({ kept: [], keep });
  const reading = { channelType: 1, newestSeq: 9, reader: 'me' };
  for (let chat = 0; chat < 1000; chat++) void mutationQueue.mutate('read', `${chat}`, reading, undefined);
  expect(keep.mock.calls.map(([open]) => open.length)).toEqual([1]);
  await pass(100);
  expect(keep.mock.calls.map(([open]) => open.length)).toEqual([1, 1000]);
});

it('an answer that was lost is asked for again in silence, with the newest choice', async () => {
  const { tap, heard, shown, toasts } = start('lost');
  tap(true);
  await pass(MIND_MADE_UP);
  // It ends where it began, but perhaps not on the server.
  tap(false);
  await pass(LOOK_AGAIN);
  expect([heard, shown.at(-1), toasts]).toEqual([['like', 'unlike'], false, []]);
});

it('whoever changes his mind twice on a bad line isn’t taken for another phone', async () => {
  const { choices: mutationQueue } = start();
  const { PUBLIC, ONLY_FOLLOWERS } = PostVisible;
  let [visible, line] = [PUBLIC, 'loses answers'];
  fakeApi(({ service }) =>
    service(Post, {
      getDetail: () => ({ visible }),
      modifyVisible(wanted) {
        if (line !== 'loses calls') visible = wanted.visible;
        if (line) throw new ConnectError('', Code.Unavailable);
        return {};
      },
    }),
  );
  void mutationQueue.mutate('visible', POST, ONLY_FOLLOWERS, PUBLIC);
  await pass(LOOK_AGAIN / 2);
  line = 'loses calls';
  void mutationQueue.mutate('visible', POST, PUBLIC, ONLY_FOLLOWERS);
  await pass(LOOK_AGAIN);
  line = '';
  await pass(10 * LOOK_AGAIN);
  expect([visible, mutationQueue.pendingValue('visible', POST)]).toEqual([PUBLIC, undefined]);
});

it('a server that is there and never answers is asked less and less often', async () => {
  const { tap, heard } = start(...Array<Answer>(99).fill('lost'));
  tap(true);
  await pass(10 * 60_000);
  expect(heard.length).toBeLessThan(20);
});

it('a newer choice waits for the older one, whose refusal is not shown any more', async () => {
  const { choices: mutationQueue, tap, heard, shown, answer } = start('later', 'no');
  tap(true);
  const requestedAt = nextTimestamp();
  await pass(MIND_MADE_UP);
  tap(false);
  await pass(MIND_MADE_UP);
  expect(heard).toEqual(['like']);
  answer();
  await pass(0);
  expect([heard, shown]).toEqual([
    ['like', 'unlike'],
    [true, false, true],
  ]);
  expect(mutationQueue.reconcile('like', POST, false, requestedAt)).toBe(true);
  expect(mutationQueue.reconcile('like', POST, false, nextTimestamp())).toBe(false);
});

it('what concerns one person goes out in order, and a block in both halves, also after a kill between them', async () => {
  const { choices: mutationQueue, restart, heard } = start('lost', 'yes', 'later');
  void mutationQueue.mutate('follow', 3, { isFollowing: true }, { isFollowing: false });
  void mutationQueue.mutate(
    'block',
    3,
    { isBlocking: true, imUid: 'quon-3' },
    { isBlocking: false, imUid: 'quon-3' },
  );
  await pass(0);
  await restart().choices.flush();
  const all = ['follow', 'block', 'block messages'];
  expect(heard).toEqual([...all, ...all]);
});

it('a block that is refused by halves is none', async () => {
  const { choices: mutationQueue, heard, toasts } = start('yes', 'no');
  const [isBlocked, before] = [true, false].map((isBlocking) => ({ isBlocking, imUid: 'quon-3' }));
  expect(await mutationQueue.mutate('block', 3, isBlocked!, before!)).toBe(false);
  expect([heard, toasts]).toEqual([['block', 'block messages', 'unblock'], ['不行']]);
});

it('what an account could not tell before it left is told when it returns, and never by the next one', async () => {
  const { leave, tap, restart, heard } = start('lost');
  tap(true);
  await leave();
  tap(true);
  await pass(10 * LOOK_AGAIN);
  expect(heard).toEqual(['like']);
  await restart().choices.flush();
  expect(heard).toEqual(['like', 'like']);
});

it('what the server has taken holds against what the phone kept before, for some days, and against no answer', async () => {
  const { tap, restart, phone } = start();
  tap(true);
  await pass(MIND_MADE_UP);
  expect(phone.kept).toBe('[]');
  const { choices: mutationQueue } = restart();
  const latest = (requestedAt: number) => mutationQueue.reconcile('like', POST, false, requestedAt);
  expect([latest(FROM_CACHE), latest(nextTimestamp())]).toEqual([true, false]);
  vi.setSystemTime(Date.now() + 4 * 24 * 60 * 60 * 1000);
  expect(restart().choices.reconcile('like', POST, false, FROM_CACHE)).toBe(false);
});

it('somebody followed, then blocked and unblocked, is not followed in the next run', async () => {
  const { choices: mutationQueue, restart } = start();
  await mutationQueue.mutate('follow', 3, { isFollowing: true }, { isFollowing: false });
  expect(restart().choices.reconcile('follow', 3, undefined, FROM_CACHE)).toEqual({ isFollowing: true });
  await mutationQueue.mutate('block', 3, { isBlocking: true, isFollowing: false }, { isBlocking: false });
  await mutationQueue.mutate('block', 3, { isBlocking: false }, { isBlocking: true });
  expect(restart().choices.reconcile('follow', 3, undefined, FROM_CACHE)).toEqual({});
});

it('a new cover leaves the rest of what was saved with the last one', async () => {
  const { choices: mutationQueue, restart } = start();
  await mutationQueue.mutate('profile', 3, { intro: 'new here', backgroundImage: 'old.jpg' }, {});
  await mutationQueue.mutate('background', 3, '', undefined);
  expect(restart().choices.reconcile('profile', 3, {}, FROM_CACHE)).toEqual({ intro: 'new here' });
});

it('what nobody heard for days leaves the word to other phones, but whom or what the user hides stays hidden', async () => {
  const {
    choices: mutationQueue,
    leave,
    tap,
    restart,
    heard,
    toasts,
  } = start('lost', 'lost', 'lost', 'lost', 'lost');
  tap(true);
  void mutationQueue.mutate('albumPhoto', 'one.jpg', '', 'ui/one.jpg');
  void mutationQueue.mutate('block', 3, { isBlocking: true }, { isBlocking: false });
  await leave();
  vi.setSystemTime(Date.now() + 4 * 24 * 60 * 60 * 1000);
  heard.length = 0;
  const { choices: later, shown } = restart();
  await later.flush();
  expect([heard.sort(), shown, toasts]).toEqual([['album', 'block'], [true, false], []]);
});

it('an older app passes over what it does not know', async () => {
  const { phone, restart, heard } = start();
  phone.kept = JSON.stringify([
    ['wave', 3, true, false],
    ['like', POST, true, false],
  ]);
  await restart().choices.flush();
  expect(heard).toEqual(['like']);
});
