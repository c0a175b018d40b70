/*
 * Runs the mutation queue against a fake server and checks which requests go out and in what
 * order, which values listeners see, and what survives a restart or a logout. `start` builds the
 * shared setup: a server with scripted answers, and a phone whose storage consists of two JSON
 * strings. Timers are fake, so a debounce or retry only happens when a test advances the clock
 * with `pass`. Some tests call `fakeApi` again after `start`, because they need a server that
 * keeps its own state, such as a post's visibility.
 */
import { Code, ConnectError } from '@connectrpc/connect';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { fakeApi } from '@/api/client/fakeApi';
import { Post, PostVisible } from '@/api/schema/gen/feed/v1/feed_pb';
import { User as ImUser } from '@/api/schema/gen/im/v1/im_pb';
import { Blacklist, Relation } from '@/api/schema/gen/sns/v1/sns_pb';
import { User } from '@/api/schema/gen/user/v1/user_pb';
import { nextTimestamp } from './logicalClock';
import { MutationQueue } from './MutationQueue';

const POST = 1;
const DEBOUNCE_MS = 2000;
/**
 * The first retry of a failed request comes within this time. Later retries take longer, so tests
 * with several failures wait for a multiple of it.
 */
const RETRY_MS = 3000;
const DAY_MS = 24 * 60 * 60 * 1000;

const REFUSAL = '不行';

/**
 * A refusal is final, so the queue restores the previous value. After a lost reply, the queue
 * can't know whether the server has applied the change, so the change stays pending. A delayed
 * reply is held back until the test calls `deliverReply`.
 */
type Answer = 'accept' | 'refuse' | 'lose reply' | 'delay reply';

/**
 * Starts a phone that can be restarted, and a fake server. The server gives these answers to the first calls
 * and accepts all further ones. `calls` lists the calls that it has received.
 */
function start(...answers: Answer[]) {
  // Tests keep a reference to this array, so they empty it with `calls.length = 0` instead of
  // replacing it.
  const calls: string[] = [];
  const delayedReplies: (() => void)[] = [];
  // The call is recorded before its answer is chosen, so `calls` also contains refused and lost
  // requests. All methods share one list of answers: an answer goes to whichever request comes
  // next, not to a particular method.
  const handle = (call: string) => async () => {
    calls.push(call);
    const answer = answers.shift() ?? 'accept';
    if (answer === 'refuse') throw new ConnectError(REFUSAL, Code.FailedPrecondition);
    if (answer === 'lose reply') throw new ConnectError('', Code.Unavailable);
    if (answer === 'delay reply') await new Promise<void>((resolve) => delayedReplies.push(resolve));
    return {};
  };
  const { toasts } = fakeApi((router) => {
    router.service(Post, { likePost: handle('like'), dislikePost: handle('unlike') });
    router.service(Relation, { follow: handle('follow') });
    router.service(Blacklist, { add: handle('block'), delete: handle('unblock') });
    router.service(ImUser, { addBlacklist: handle('block messages') });
    router.service(User, {
      // Reading the album isn't recorded in `calls` and doesn't use up an answer.
      getInfo: () => ({ privateAlbum: ['ui/one.jpg'] }),
      updateAlbum: handle('album'),
      updateInfo: handle('profile'),
      updateBackground: handle('cover'),
    });
  });
  // Shared by all runs, as a phone's storage outlives the app. Because the values are JSON text, a
  // restarted queue can't share objects with the previous one.
  const stored = { pending: '[]', confirmed: '[]' };
  // Starts the app on the current storage. The queue, its listeners and `shownLikes` are new,
  // while the server and `calls` stay the same. The queue of an earlier run isn't ended by this.
  const run = () => {
    const shownLikes: boolean[] = [];
    const storageOf = (name: keyof typeof stored) => ({
      initialValue: JSON.parse(stored[name]),
      save(value: unknown) {
        stored[name] = JSON.stringify(value);
      },
    });
    const session = new AbortController();
    const mutationQueue = new MutationQueue(
      storageOf('pending'),
      storageOf('confirmed'),
      undefined,
      session.signal,
    );
    // `end` must come before the abort, so that the last flush starts while the session is still
    // active.
    const logOut = () => {
      const ended = mutationQueue.end();
      session.abort();
      return ended;
    };
    // The queue passes stored pending changes to a new listener immediately, so `shownLikes` can
    // already contain values right after a restart.
    mutationQueue.subscribe('like', (_, like) => shownLikes.push(like));
    // Assumes that each tap reverses the like, so the previous value is the opposite of the new
    // one.
    const tapLike = (like: boolean) =>
      void mutationQueue.mutate('like', POST, { from: !like, to: like, debounceMs: DEBOUNCE_MS });
    return { mutationQueue, shownLikes, tapLike, logOut };
  };
  // `deliverReply` releases the oldest delayed reply and throws if there is none.
  return { ...run(), restart: run, stored, calls, toasts, deliverReply: () => delayedReplies.shift()!() };
}

/**
 * The async variant also lets promises settle between timers, so requests and replies are
 * processed. `pass(0)` does this without moving the clock.
 */
const pass = (time: number) => vi.advanceTimersByTimeAsync(time);

beforeEach(() => {
  // This also fakes `Date`, which gives the changes their creation time.
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

it('several quick taps on the like button send only one request', async () => {
  const { tapLike, calls } = start();
  for (const like of [true, false, true]) tapLike(like);
  await pass(DEBOUNCE_MS);
  expect(calls).toEqual(['like']);
});

it('a like that the user quickly takes back isn’t sent to the server', async () => {
  const { tapLike, calls, stored } = start();
  for (const like of [true, false]) tapLike(like);
  await pass(DEBOUNCE_MS);
  expect(calls).toEqual([]);
  expect(stored.pending).toBe('[]');
});

it('a like is sent after a restart if the app was killed right after the tap', async () => {
  const { tapLike, restart, calls } = start();
  tapLike(true);
  // Removes the debounce timer, as the end of the process would. Only the stored change is left to
  // cause a request.
  vi.clearAllTimers();
  const { mutationQueue } = restart();
  // Even a request sent right now can't return the like, since the server doesn't know about it
  // yet. A pending value therefore wins whatever `since` is.
  expect(mutationQueue.userValue('like', POST, { since: nextTimestamp() })).toBe(true);
  await mutationQueue.flush();
  expect(calls).toEqual(['like']);
});

it('a like is undone if the server refuses it', async () => {
  const { tapLike, shownLikes, restart, toasts } = start('refuse');
  tapLike(true);
  await pass(DEBOUNCE_MS);
  expect(shownLikes).toEqual([true, false]);
  expect(toasts).toEqual([REFUSAL]);
  // Nothing is pending after the refusal, so the new listener isn't called.
  expect(restart().shownLikes).toEqual([]);
});

it('many simultaneous changes cause only a few writes to the phone’s storage', async () => {
  start();
  const save = vi.fn<(pending: unknown[]) => void>();
  const mutationQueue = new MutationQueue({ initialValue: [], save });
  const readState = { channelType: 1, newestSeq: 9, reader: 'me' };
  for (let chat = 0; chat < 1000; chat++) void mutationQueue.mutate('read', `${chat}`, { to: readState });
  const savedCounts = () => save.mock.calls.map(([pending]) => pending.length);
  // The first change is saved at once. The other 999 share a single write within the next 100 ms,
  // which contains all 1000 entries.
  expect(savedCounts()).toEqual([1]);
  await pass(100);
  expect(savedCounts()).toEqual([1, 1000]);
});

it('taking back a like sends an unlike request even if the like request got no response', async () => {
  const { tapLike, calls, shownLikes, toasts } = start('lose reply');
  tapLike(true);
  await pass(DEBOUNCE_MS);
  // The confirmed value is false, but it must still be sent, because the server may have received the like.
  tapLike(false);
  await pass(RETRY_MS);
  // Only the latest value for the post stays pending, so the lost like isn't repeated before the
  // unlike.
  expect(calls).toEqual(['like', 'unlike']);
  expect(shownLikes.at(-1)).toBe(false);
  expect(toasts).toEqual([]);
});

it('a post gets the visibility that the user chose last, even if requests get lost', async () => {
  const { mutationQueue } = start();
  const { PUBLIC, ONLY_FOLLOWERS } = PostVisible;
  let visible = PUBLIC;
  let network: 'works' | 'loses replies' | 'loses requests' = 'loses replies';
  fakeApi(({ service }) =>
    service(Post, {
      getDetail: () => ({ visible }),
      modifyVisible(request) {
        // If only the reply is lost, the server has already applied the change. If the request is
        // lost, the old value remains. The app gets the same error in both cases.
        if (network !== 'loses requests') visible = request.visible;
        if (network !== 'works') throw new ConnectError('', Code.Unavailable);
        return {};
      },
    }),
  );
  void mutationQueue.mutate('visible', POST, { from: PUBLIC, to: ONLY_FOLLOWERS });
  await pass(RETRY_MS / 2);
  network = 'loses requests';
  // The server now has ONLY_FOLLOWERS, but the app has no confirmation of that. PUBLIC equals the
  // last confirmed value and must be sent nevertheless, or the post would stay restricted.
  void mutationQueue.mutate('visible', POST, { from: ONLY_FOLLOWERS, to: PUBLIC });
  await pass(RETRY_MS);
  network = 'works';
  // The earlier failures have lengthened the retry interval, so one `RETRY_MS` might not be
  // enough.
  await pass(10 * RETRY_MS);
  expect(visible).toBe(PUBLIC);
  expect(mutationQueue.pendingValue('visible', POST)).toBeUndefined();
});

it('the value that another device has set is shown if this phone’s own change arrives too late', async () => {
  const { mutationQueue } = start();
  const { PUBLIC, ONLY_FOLLOWERS, PRIVATE } = PostVisible;
  const shown: PostVisible[] = [];
  mutationQueue.subscribe('visible', (_, visible) => shown.push(visible));
  const modifyVisible = vi.fn(() => Promise.reject(new ConnectError('', Code.Unavailable)));
  // PRIVATE is neither the previous value nor the chosen one, so it must come from elsewhere. The
  // queue then shows the server's value instead of sending its own again.
  fakeApi(({ service }) => service(Post, { getDetail: () => ({ visible: PRIVATE }), modifyVisible }));
  void mutationQueue.mutate('visible', POST, { from: PUBLIC, to: ONLY_FOLLOWERS });
  await pass(RETRY_MS);
  expect(shown).toEqual([ONLY_FOLLOWERS, PRIVATE]);
  expect(modifyVisible).toHaveBeenCalledOnce();
});

it('two photos that are added to the private album at the same time are both saved', async () => {
  const { mutationQueue } = start();
  let privateAlbum: string[] = [];
  fakeApi(({ service }) =>
    service(User, {
      getInfo: () => ({ privateAlbum }),
      updateAlbum(request) {
        // Each request replaces the whole album. If both changes read the empty album before
        // either was saved, the second request would drop the first photo.
        privateAlbum = request.privateAlbum;
        return {};
      },
    }),
  );
  const photos = ['one.jpg', 'two.jpg'];
  await Promise.all(
    photos.map((photo) => mutationQueue.mutate('albumPhoto', photo, { from: '', to: photo })),
  );
  expect(privateAlbum).toEqual(photos);
});

it('a photo that the server has already approved isn’t sent again after a lost reply', async () => {
  const { mutationQueue } = start();
  let privateAlbum: string[] = [];
  const updateAlbum = vi.fn(() => {
    // The server lists the approved photo under a different address than the one that was sent.
    // Only the file name `one.jpg` is the same, so comparing complete addresses would cause a
    // second upload request.
    privateAlbum = ['https://cdn.example/approved/one.jpg?signed=1'];
    return Promise.reject(new ConnectError('', Code.Unavailable));
  });
  fakeApi(({ service }) => service(User, { getInfo: () => ({ privateAlbum }), updateAlbum }));
  void mutationQueue.mutate('albumPhoto', 'one.jpg', { from: '', to: 'under-review/one.jpg' });
  await pass(RETRY_MS);
  expect(updateAlbum).toHaveBeenCalledOnce();
  expect(mutationQueue.pendingValue('albumPhoto', 'one.jpg')).toBeUndefined();
});

it('a failed request is retried at longer and longer intervals', async () => {
  const { tapLike, calls } = start(...Array<Answer>(99).fill('lose reply'));
  tapLike(true);
  await pass(10 * 60_000);
  // At a constant interval of 3 seconds, ten minutes would produce about 200 calls.
  expect(calls.length).toBeLessThan(20);
});

it('the request to remove a like waits until the server has responded to the like request', async () => {
  const { tapLike, calls, deliverReply } = start('delay reply');
  tapLike(true);
  await pass(DEBOUNCE_MS);
  tapLike(false);
  await pass(DEBOUNCE_MS);
  // The debounce of the second tap is over, but two requests under way at once could be processed
  // in the wrong order and leave the post liked.
  expect(calls).toEqual(['like']);
  deliverReply();
  await pass(0);
  expect(calls).toEqual(['like', 'unlike']);
});

it('a post is shown as liked again if the server refuses to remove the like', async () => {
  const { mutationQueue, tapLike, shownLikes, deliverReply } = start('delay reply', 'refuse');
  tapLike(true);
  // Taken after the tap but before the server confirms the like, so a reply to this request may
  // still lack it.
  const requestedAt = nextTimestamp();
  await pass(DEBOUNCE_MS);
  tapLike(false);
  await pass(DEBOUNCE_MS);
  deliverReply();
  await pass(0);
  // The last value is true, not the original false, because the like was confirmed before the
  // unlike was refused. A refusal returns to the last confirmed value.
  expect(shownLikes).toEqual([true, false, true]);
  expect(mutationQueue.userValue('like', POST, { since: requestedAt })).toBe(true);
  expect(mutationQueue.userValue('like', POST, { since: nextTimestamp() })).toBeUndefined();
});

const USER = 3;
/**
 * With an `imUid`, blocking takes two requests, `block` and `block messages`. The tests that leave
 * it out expect only the first one.
 */
const blocked = { isBlocking: true, imUid: 'quon-3' };
const notBlocked = { isBlocking: false, imUid: 'quon-3' };

it('unconfirmed changes are sent again in the same order after the app was killed', async () => {
  // The follow gets no reply, and the second request of the block is never answered. Both changes
  // therefore stay pending, and the restart repeats the block from its first request, although the
  // server had accepted that one.
  const { mutationQueue, restart, calls } = start('lose reply', 'accept', 'delay reply');
  void mutationQueue.mutate('follow', USER, { from: { isFollowing: false }, to: { isFollowing: true } });
  void mutationQueue.mutate('block', USER, { from: notBlocked, to: blocked });
  await pass(0);
  expect(calls).toEqual(['follow', 'block', 'block messages']);
  calls.length = 0;
  await restart().mutationQueue.flush();
  expect(calls).toEqual(['follow', 'block', 'block messages']);
});

it('a user who is unblocked and then followed again offline is unblocked first', async () => {
  const { mutationQueue, calls, restart } = start(...Array<Answer>(4).fill('lose reply'));
  const follow = () =>
    mutationQueue.mutate('follow', USER, { from: { isFollowing: false }, to: { isFollowing: true } });
  const setBlocked = (isBlocking: boolean) =>
    mutationQueue.mutate('block', USER, { from: { isBlocking: !isBlocking }, to: { isBlocking } });
  await follow();
  await setBlocked(true);
  await setBlocked(false);
  await follow();
  calls.length = 0;
  await restart().mutationQueue.flush();
  // Four changes leave two entries, one for each kind, with their latest values. They are sent in
  // the order of the last change: the second follow came after the unblock, so it moves behind it.
  expect(calls).toEqual(['unblock', 'follow']);
});

it('a user is unblocked again if the server refuses to block their messages', async () => {
  const { mutationQueue, calls, toasts } = start('accept', 'refuse');
  expect(await mutationQueue.mutate('block', USER, { from: notBlocked, to: blocked })).toBe(false);
  // The first request has already taken effect when the second is refused. Without the final
  // `unblock`, the user would stay blocked on the server while the app shows the opposite.
  expect(calls).toEqual(['block', 'block messages', 'unblock']);
  expect(toasts).toEqual([REFUSAL]);
});

it('changes that weren’t sent before a logout are sent after the next login', async () => {
  const { logOut, tapLike, restart, calls } = start('lose reply');
  tapLike(true);
  await logOut();
  // This change comes after the end of the session. It is stored, but neither its debounce nor a
  // retry sends it during the next 30 seconds.
  tapLike(true);
  await pass(10 * RETRY_MS);
  expect(calls).toEqual(['like']);
  await restart().mutationQueue.flush();
  expect(calls).toEqual(['like', 'like']);
});

it('a change that the server confirms after a logout isn’t stored on the phone', async () => {
  const { logOut, tapLike, stored, deliverReply } = start('delay reply');
  tapLike(true);
  await pass(DEBOUNCE_MS);
  // Not awaited, because the flush waits for the reply that is only delivered below.
  void logOut();
  deliverReply();
  await pass(0);
  // The answered change is no longer pending, and it isn't added to the confirmed ones either,
  // since the session was aborted before the reply came.
  expect(stored).toEqual({ pending: '[]', confirmed: '[]' });
});

describe('a change that the server has confirmed', () => {
  async function restartAfterLike() {
    const { tapLike, restart } = start();
    tapLike(true);
    await pass(DEBOUNCE_MS);
    return restart;
  }

  it('stays visible after a restart until the server sends a newer value', async () => {
    const { mutationQueue } = (await restartAfterLike())();
    expect(mutationQueue.userValue('like', POST)).toBe(true);
    // A request sent after the confirmation returns the server's current value, so the remembered
    // like must not hide it.
    expect(mutationQueue.userValue('like', POST, { since: nextTimestamp() })).toBeUndefined();
  });

  it('is kept on the phone for only a few days, as another device may change the value later', async () => {
    const restart = await restartAfterLike();
    // Moves only the date, without firing timers. Four days exceed the time for which confirmed
    // changes are kept.
    vi.setSystemTime(Date.now() + 4 * DAY_MS);
    expect(restart().mutationQueue.userValue('like', POST)).toBeUndefined();
  });
});

it('unblocking a user doesn’t restore an earlier follow', async () => {
  const { mutationQueue, restart } = start();
  // Each call restarts the app, so it checks what was stored and not what the first queue has in
  // memory.
  const restoredFollow = () => restart().mutationQueue.userValue('follow', USER);
  await mutationQueue.mutate('follow', USER, { from: { isFollowing: false }, to: { isFollowing: true } });
  expect(restoredFollow()).toEqual({ isFollowing: true });
  await mutationQueue.mutate('block', USER, {
    from: { isBlocking: false },
    to: { isBlocking: true, isFollowing: false },
  });
  await mutationQueue.mutate('block', USER, { from: { isBlocking: true }, to: { isBlocking: false } });
  // The block has removed `isFollowing` from the stored follow. The entry itself remains, but it
  // has no field left that could override a reply.
  expect(restoredFollow()).toEqual({});
});

it('changing the cover picture doesn’t undo a recent change of the profile text', async () => {
  const { mutationQueue, restart } = start();
  await mutationQueue.mutate('profile', USER, {
    from: {},
    to: { intro: 'new here', backgroundImage: 'old.jpg' },
  });
  await mutationQueue.mutate('background', USER, { to: '' });
  // Only `backgroundImage` is taken out of the stored profile change. Keeping it would bring back
  // `old.jpg` after a restart, and dropping the whole entry would lose the new intro.
  expect(restart().mutationQueue.userValue('profile', USER)).toEqual({ intro: 'new here' });
});

it('an unsent like expires after a few days, but an unsent request to block a user doesn’t', async () => {
  const { mutationQueue, logOut, tapLike, restart, calls, toasts } = start(
    ...Array<Answer>(5).fill('lose reply'),
  );
  tapLike(true);
  // Like the block, this album change outlasts the four days. Its photo is the one that the fake
  // `getInfo` lists.
  void mutationQueue.mutate('albumPhoto', 'one.jpg', { from: 'ui/one.jpg', to: '' });
  void mutationQueue.mutate('block', USER, { from: { isBlocking: false }, to: { isBlocking: true } });
  await logOut();
  vi.setSystemTime(Date.now() + 4 * DAY_MS);
  calls.length = 0;

  const restarted = restart();
  await restarted.mutationQueue.flush();
  // Sorted, because this test doesn't depend on the order of the two requests.
  expect(calls.sort()).toEqual(['album', 'block']);
  // The new queue first passes on the stored like as pending, then returns to the previous value
  // when the like expires. No message appears, since the server hasn't refused anything.
  expect(restarted.shownLikes).toEqual([true, false]);
  expect(toasts).toEqual([]);
});

it('a stored change of an unknown kind doesn’t prevent other changes from being sent', async () => {
  const { stored, restart, calls } = start();
  // Must be set before `restart`, because a queue gets its stored changes when it is created. The
  // unknown entry comes first, so the queue has to get past it to reach the like.
  stored.pending = JSON.stringify([
    ['unknownKind', USER, true, false],
    ['like', POST, true, false],
  ]);
  await restart().mutationQueue.flush();
  expect(calls).toEqual(['like']);
});
