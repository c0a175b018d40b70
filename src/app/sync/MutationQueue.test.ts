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
const DEBOUNCE_MS = 2000;
const RETRY_MS = 3000;

type Answer = 'accept' | 'refuse' | 'lose reply' | 'delay reply';

/** A phone that can be restarted, and a server that answers its calls as planned, and accepts all further ones. */
function start(...plan: Answer[]) {
  const calls: string[] = [];
  const open: (() => void)[] = [];
  const handle = (what: string) => async () => {
    calls.push(what);
    const answer = plan.shift() ?? 'accept';
    if (answer === 'refuse') throw new ConnectError('不行', Code.FailedPrecondition);
    if (answer === 'lose reply') throw new ConnectError('', Code.Unavailable);
    if (answer === 'delay reply') await new Promise<void>((resolve) => open.push(resolve));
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
    const session = new AbortController();
    const mutationQueue = new MutationQueue(
      storageOf('pending'),
      storageOf('confirmed'),
      undefined,
      session.signal,
    );
    const logOut = () => {
      const ended = mutationQueue.end();
      session.abort();
      return ended;
    };
    mutationQueue.subscribe('like', (_, like) => shown.push(like));
    const tap = (like: boolean) => void mutationQueue.mutate('like', POST, like, !like, DEBOUNCE_MS);
    return { mutationQueue, shown, tap, logOut };
  };
  return { ...run(), restart: run, phone, calls, toasts, reply: () => open.shift()!() };
}

const pass = (time: number) => vi.advanceTimersByTimeAsync(time);

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

it('sends one request after several quick taps, and none if the last tap restores the first value', async () => {
  const { tap, calls, phone } = start();
  for (const like of [true, false, true]) tap(like);
  await pass(DEBOUNCE_MS);
  expect(calls).toEqual(['like']);
  for (const like of [false, true]) tap(like);
  await pass(DEBOUNCE_MS);
  expect([calls, phone.pending]).toEqual([['like'], '[]']);
});

it('sends a change after a restart if the app was killed right after the tap, and rolls it back if the server refuses', async () => {
  const { tap, restart, calls, toasts } = start('refuse');
  tap(true);
  vi.clearAllTimers();
  const { mutationQueue, shown } = restart();
  expect(mutationQueue.reconcile('like', POST, false, nextTimestamp())).toBe(true);
  await mutationQueue.flush();
  expect([calls, shown, toasts]).toEqual([['like'], [true, false], ['不行']]);
  expect(restart().shown).toEqual([]);
});

it('stores the first chat that was read immediately, and a thousand more in one write', async () => {
  start();
  const keep = vi.fn<(open: unknown[]) => void>();
  const mutationQueue = new MutationQueue({ initialValue: [], save: keep });
  const reading = { channelType: 1, newestSeq: 9, reader: 'me' };
  for (let chat = 0; chat < 1000; chat++) void mutationQueue.mutate('read', `${chat}`, reading, undefined);
  expect(keep.mock.calls.map(([open]) => open.length)).toEqual([1]);
  await pass(100);
  expect(keep.mock.calls.map(([open]) => open.length)).toEqual([1, 1000]);
});

it('retries after a lost reply with the latest value, without an error message', async () => {
  const { tap, calls, shown, toasts } = start('lose reply');
  tap(true);
  await pass(DEBOUNCE_MS);
  // The first value again, but the server may have received the other one.
  tap(false);
  await pass(RETRY_MS);
  expect([calls, shown.at(-1), toasts]).toEqual([['like', 'unlike'], false, []]);
});

it('doesn’t mistake its own unconfirmed change for one from another device', async () => {
  const { mutationQueue } = start();
  const { PUBLIC, ONLY_FOLLOWERS } = PostVisible;
  let [visible, network] = [PUBLIC, 'loses replies'];
  fakeApi(({ service }) =>
    service(Post, {
      getDetail: () => ({ visible }),
      modifyVisible(wanted) {
        if (network !== 'loses requests') visible = wanted.visible;
        if (network) throw new ConnectError('', Code.Unavailable);
        return {};
      },
    }),
  );
  void mutationQueue.mutate('visible', POST, ONLY_FOLLOWERS, PUBLIC);
  await pass(RETRY_MS / 2);
  network = 'loses requests';
  void mutationQueue.mutate('visible', POST, PUBLIC, ONLY_FOLLOWERS);
  await pass(RETRY_MS);
  network = '';
  await pass(10 * RETRY_MS);
  expect([visible, mutationQueue.pendingValue('visible', POST)]).toEqual([PUBLIC, undefined]);
});

it('waits longer before each retry if the server is reachable but its replies get lost', async () => {
  const { tap, calls } = start(...Array<Answer>(99).fill('lose reply'));
  tap(true);
  await pass(10 * 60_000);
  expect(calls.length).toBeLessThan(20);
});

it('sends a newer value only after the reply to the older one, and shows the confirmed value again if the newer one is refused', async () => {
  const { mutationQueue, tap, calls, shown, reply } = start('delay reply', 'refuse');
  tap(true);
  const requestedAt = nextTimestamp();
  await pass(DEBOUNCE_MS);
  tap(false);
  await pass(DEBOUNCE_MS);
  expect(calls).toEqual(['like']);
  reply();
  await pass(0);
  expect([calls, shown]).toEqual([
    ['like', 'unlike'],
    [true, false, true],
  ]);
  expect(mutationQueue.reconcile('like', POST, false, requestedAt)).toBe(true);
  expect(mutationQueue.reconcile('like', POST, false, nextTimestamp())).toBe(false);
});

it('sends changes about one user in order, and both requests of a block, even if the app was killed between them', async () => {
  const { mutationQueue, restart, calls } = start('lose reply', 'accept', 'delay reply');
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

it('rolls back a block if only one of its two requests succeeds', async () => {
  const { mutationQueue, calls, toasts } = start('accept', 'refuse');
  const [isBlocked, before] = [true, false].map((isBlocking) => ({ isBlocking, imUid: 'quon-3' }));
  expect(await mutationQueue.mutate('block', 3, isBlocked!, before!)).toBe(false);
  expect([calls, toasts]).toEqual([['block', 'block messages', 'unblock'], ['不行']]);
});

it('sends pending changes after the account’s next login, and none after the logout', async () => {
  const { logOut, tap, restart, calls } = start('lose reply');
  tap(true);
  await logOut();
  tap(true);
  await pass(10 * RETRY_MS);
  expect(calls).toEqual(['like']);
  await restart().mutationQueue.flush();
  expect(calls).toEqual(['like', 'like']);
});

it('prefers a confirmed change to older cached replies for some days, but not to new replies', async () => {
  const { tap, restart, phone } = start();
  tap(true);
  await pass(DEBOUNCE_MS);
  expect(phone.pending).toBe('[]');
  const { mutationQueue } = restart();
  const latest = (requestedAt: number) => mutationQueue.reconcile('like', POST, false, requestedAt);
  expect([latest(FROM_CACHE), latest(nextTimestamp())]).toEqual([true, false]);
  vi.setSystemTime(Date.now() + 4 * 24 * 60 * 60 * 1000);
  expect(restart().mutationQueue.reconcile('like', POST, false, FROM_CACHE)).toBe(false);
});

it('doesn’t show a user as followed after a restart if they were blocked and unblocked meanwhile', async () => {
  const { mutationQueue, restart } = start();
  await mutationQueue.mutate('follow', 3, { isFollowing: true }, { isFollowing: false });
  expect(restart().mutationQueue.reconcile('follow', 3, undefined, FROM_CACHE)).toEqual({
    isFollowing: true,
  });
  await mutationQueue.mutate('block', 3, { isBlocking: true, isFollowing: false }, { isBlocking: false });
  await mutationQueue.mutate('block', 3, { isBlocking: false }, { isBlocking: true });
  expect(restart().mutationQueue.reconcile('follow', 3, undefined, FROM_CACHE)).toEqual({});
});

it('keeps the other confirmed changes of a profile when a new cover replaces the old one', async () => {
  const { mutationQueue, restart } = start();
  await mutationQueue.mutate('profile', 3, { intro: 'new here', backgroundImage: 'old.jpg' }, {});
  await mutationQueue.mutate('background', 3, '', undefined);
  expect(restart().mutationQueue.reconcile('profile', 3, {}, FROM_CACHE)).toEqual({ intro: 'new here' });
});

it('drops changes that couldn’t be sent for days, except those that protect the user', async () => {
  const { mutationQueue, logOut, tap, restart, calls, toasts } = start(
    ...Array<Answer>(5).fill('lose reply'),
  );
  tap(true);
  void mutationQueue.mutate('albumPhoto', 'one.jpg', '', 'ui/one.jpg');
  void mutationQueue.mutate('block', 3, { isBlocking: true }, { isBlocking: false });
  await logOut();
  vi.setSystemTime(Date.now() + 4 * 24 * 60 * 60 * 1000);
  calls.length = 0;
  const { mutationQueue: later, shown } = restart();
  await later.flush();
  expect([calls.sort(), shown, toasts]).toEqual([['album', 'block'], [true, false], []]);
});

it('ignores stored changes of unknown kinds from a newer version of the app', async () => {
  const { phone, restart, calls } = start();
  phone.pending = JSON.stringify([
    ['unknownKind', 3, true, false],
    ['like', POST, true, false],
  ]);
  await restart().mutationQueue.flush();
  expect(calls).toEqual(['like']);
});
