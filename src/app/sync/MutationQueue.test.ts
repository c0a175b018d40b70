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
  const calls: string[] = [];
  const open: (() => void)[] = [];
  const handle = (what: string) => async () => {
    calls.push(what);
    const answer = plan.shift() ?? 'yes';
    if (answer === 'no') throw new ConnectError('不行', Code.FailedPrecondition);
    if (answer === 'lost') throw new ConnectError('', Code.Unavailable);
    if (answer === 'later') await new Promise<void>((resolve) => open.push(resolve));
    return {};
  };
  const { toasts } = fakeApi((router) => {
    router.service(Post, { likePost: handle('like'), dislikePost: handle('unlike') });
    router.service(Relation, { follow: handle('follow') });
    router.service(Blacklist, { add: handle('block'), delete: handle('unblock') });
    router.service(ImUser, { addBlacklist: handle('block messages') });
    router.service(User, {
      getInfo: () => ({ privateAlbum: ['ui/one.jpg'] }),
      updateAlbum: handle('album'),
      updateInfo: handle('profile'),
      updateBackground: handle('cover'),
    });
  });
  const phone = { pending: '[]', confirmed: '[]' };
  const run = () => {
    const shown: unknown[] = [];
    const storageOf = (name: keyof typeof phone) => ({
      initialValue: JSON.parse(phone[name]),
      save(value: unknown) {
        phone[name] = JSON.stringify(value);
      },
    });
    const leaving = new AbortController();
    const mutationQueue = new MutationQueue(
      storageOf('pending'),
      storageOf('confirmed'),
      undefined,
      leaving.signal,
    );
    const leave = () => {
      const told = mutationQueue.end();
      leaving.abort();
      return told;
    };
    mutationQueue.subscribe('like', (_, like) => shown.push(like));
    const tap = (like: boolean) => void mutationQueue.mutate('like', POST, like, !like, MIND_MADE_UP);
    return { mutationQueue, shown, tap, leave };
  };
  return { ...run(), restart: run, phone, calls, toasts, answer: () => open.shift()!() };
}

const pass = (time: number) => vi.advanceTimersByTimeAsync(time);

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

it('a burst of taps costs one call, and none when it ends where it began', async () => {
  const { tap, calls, phone } = start();
  for (const like of [true, false, true]) tap(like);
  await pass(MIND_MADE_UP);
  expect(calls).toEqual(['like']);
  for (const like of [false, true]) tap(like);
  await pass(MIND_MADE_UP);
  expect([calls, phone.pending]).toEqual([['like'], '[]']);
});

it('a choice outlives the app that is killed right after the tap, and goes back when the next run hears no', async () => {
  const { tap, restart, calls, toasts } = start('no');
  tap(true);
  vi.clearAllTimers();
  const { mutationQueue, shown } = restart();
  expect(mutationQueue.reconcile('like', POST, false, nextTimestamp())).toBe(true);
  await mutationQueue.flush();
  expect([calls, shown, toasts]).toEqual([['like'], [true, false], ['不行']]);
  expect(restart().shown).toEqual([]);
});

it('a chat that was read is written down at once, and a thousand of them together', async () => {
  start();
  const keep = vi.fn<(open: unknown[]) => void>();
  const mutationQueue = new MutationQueue({ initialValue: [], save: keep });
  const reading = { channelType: 1, newestSeq: 9, reader: 'me' };
  for (let chat = 0; chat < 1000; chat++) void mutationQueue.mutate('read', `${chat}`, reading, undefined);
  expect(keep.mock.calls.map(([open]) => open.length)).toEqual([1]);
  await pass(100);
  expect(keep.mock.calls.map(([open]) => open.length)).toEqual([1, 1000]);
});

it('an answer that was lost is asked for again in silence, with the newest choice', async () => {
  const { tap, calls, shown, toasts } = start('lost');
  tap(true);
  await pass(MIND_MADE_UP);
  // It ends where it began, but perhaps not on the server.
  tap(false);
  await pass(LOOK_AGAIN);
  expect([calls, shown.at(-1), toasts]).toEqual([['like', 'unlike'], false, []]);
});

it('whoever changes his mind twice on a bad line isn’t taken for another phone', async () => {
  const { mutationQueue } = start();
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
  const { tap, calls } = start(...Array<Answer>(99).fill('lost'));
  tap(true);
  await pass(10 * 60_000);
  expect(calls.length).toBeLessThan(20);
});

it('a newer choice waits for the older one, whose refusal is not shown any more', async () => {
  const { mutationQueue, tap, calls, shown, answer } = start('later', 'no');
  tap(true);
  const requestedAt = nextTimestamp();
  await pass(MIND_MADE_UP);
  tap(false);
  await pass(MIND_MADE_UP);
  expect(calls).toEqual(['like']);
  answer();
  await pass(0);
  expect([calls, shown]).toEqual([
    ['like', 'unlike'],
    [true, false, true],
  ]);
  expect(mutationQueue.reconcile('like', POST, false, requestedAt)).toBe(true);
  expect(mutationQueue.reconcile('like', POST, false, nextTimestamp())).toBe(false);
});

it('what concerns one person goes out in order, and a block in both halves, also after a kill between them', async () => {
  const { mutationQueue, restart, calls } = start('lost', 'yes', 'later');
  void mutationQueue.mutate('follow', 3, { isFollowing: true }, { isFollowing: false });
  void mutationQueue.mutate(
    'block',
    3,
    { isBlocking: true, imUid: 'quon-3' },
    { isBlocking: false, imUid: 'quon-3' },
  );
  await pass(0);
  await restart().mutationQueue.flush();
  const all = ['follow', 'block', 'block messages'];
  expect(calls).toEqual([...all, ...all]);
});

it('a block that is refused by halves is none', async () => {
  const { mutationQueue, calls, toasts } = start('yes', 'no');
  const [isBlocked, before] = [true, false].map((isBlocking) => ({ isBlocking, imUid: 'quon-3' }));
  expect(await mutationQueue.mutate('block', 3, isBlocked!, before!)).toBe(false);
  expect([calls, toasts]).toEqual([['block', 'block messages', 'unblock'], ['不行']]);
});

it('what an account could not tell before it left is told when it returns, and never by the next one', async () => {
  const { leave, tap, restart, calls } = start('lost');
  tap(true);
  await leave();
  tap(true);
  await pass(10 * LOOK_AGAIN);
  expect(calls).toEqual(['like']);
  await restart().mutationQueue.flush();
  expect(calls).toEqual(['like', 'like']);
});

it('what the server has taken holds against what the phone kept before, for some days, and against no answer', async () => {
  const { tap, restart, phone } = start();
  tap(true);
  await pass(MIND_MADE_UP);
  expect(phone.pending).toBe('[]');
  const { mutationQueue } = restart();
  const latest = (requestedAt: number) => mutationQueue.reconcile('like', POST, false, requestedAt);
  expect([latest(FROM_CACHE), latest(nextTimestamp())]).toEqual([true, false]);
  vi.setSystemTime(Date.now() + 4 * 24 * 60 * 60 * 1000);
  expect(restart().mutationQueue.reconcile('like', POST, false, FROM_CACHE)).toBe(false);
});

it('somebody followed, then blocked and unblocked, is not followed in the next run', async () => {
  const { mutationQueue, restart } = start();
  await mutationQueue.mutate('follow', 3, { isFollowing: true }, { isFollowing: false });
  expect(restart().mutationQueue.reconcile('follow', 3, undefined, FROM_CACHE)).toEqual({
    isFollowing: true,
  });
  await mutationQueue.mutate('block', 3, { isBlocking: true, isFollowing: false }, { isBlocking: false });
  await mutationQueue.mutate('block', 3, { isBlocking: false }, { isBlocking: true });
  expect(restart().mutationQueue.reconcile('follow', 3, undefined, FROM_CACHE)).toEqual({});
});

it('a new cover leaves the rest of what was saved with the last one', async () => {
  const { mutationQueue, restart } = start();
  await mutationQueue.mutate('profile', 3, { intro: 'new here', backgroundImage: 'old.jpg' }, {});
  await mutationQueue.mutate('background', 3, '', undefined);
  expect(restart().mutationQueue.reconcile('profile', 3, {}, FROM_CACHE)).toEqual({ intro: 'new here' });
});

it('what nobody heard for days leaves the word to other phones, but whom or what the user hides stays hidden', async () => {
  const { mutationQueue, leave, tap, restart, calls, toasts } = start('lost', 'lost', 'lost', 'lost', 'lost');
  tap(true);
  void mutationQueue.mutate('albumPhoto', 'one.jpg', '', 'ui/one.jpg');
  void mutationQueue.mutate('block', 3, { isBlocking: true }, { isBlocking: false });
  await leave();
  vi.setSystemTime(Date.now() + 4 * 24 * 60 * 60 * 1000);
  calls.length = 0;
  const { mutationQueue: later, shown } = restart();
  await later.flush();
  expect([calls.sort(), shown, toasts]).toEqual([['album', 'block'], [true, false], []]);
});

it('an older app passes over what it does not know', async () => {
  const { phone, restart, calls } = start();
  phone.pending = JSON.stringify([
    ['wave', 3, true, false],
    ['like', POST, true, false],
  ]);
  await restart().mutationQueue.flush();
  expect(calls).toEqual(['like']);
});
