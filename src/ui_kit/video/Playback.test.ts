/*
 * Drives a real `Playback` with a fake video element and checks what the element ends up doing.
 * `createPlayer` makes the element, `connectPlayback` joins it to a new `Playback`, and the tests
 * then call methods as the user interface would or dispatch media events as a browser would. The
 * later groups replace `fetch` to decide whether the server seems reachable, and the last one also
 * uses fake timers. The fake never finishes loading by itself, so a test that expects a restored
 * position has to dispatch `loadedmetadata` first.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { retryOnReconnect } from '@/api/client/retryOnReconnect';
import { Playback, type Player } from './Playback';

// The spy returns an empty disposer and never calls back, so a test has to take the retry callback
// from the recorded call and run it.
vi.mock('@/api/client/retryOnReconnect', () => ({ retryOnReconnect: vi.fn(() => () => {}) }));

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  // The `fetch` and `retryOnReconnect` mocks are shared by the tests. Without this, calls from an
  // earlier test would break `toHaveBeenCalledOnce`.
  vi.clearAllMocks();
});

type Autoplay = 'allowed' | 'muted only' | 'refused';

const DURATION = 20;

/** Creates a fake video element. */
function createPlayer({ autoplay = 'allowed' as Autoplay } = {}) {
  // A real `EventTarget` honours the `signal` option, so the listeners of `Playback` really go
  // away on disconnect.
  const events = new EventTarget();
  const player = {
    autoplay,
    muted: false,
    playbackRate: 1,
    currentTime: 0,
    duration: DURATION,
    isPlaying: false,
    // Follows `isPlaying`, so a test can act as the phone and pause the video by setting that
    // field.
    get paused() {
      return !player.isPlaying;
    },
    // There is no `await` inside, so `isPlaying` is already true when the call returns. A refusal
    // reaches `Playback` later, as a rejected promise, which is why those tests use `waitFor`.
    play: async () => {
      const isAllowed = player.autoplay === 'allowed' || (player.autoplay === 'muted only' && player.muted);
      // `playMuted` looks at the name of the error and ignores any other name.
      if (!isAllowed) throw new DOMException('', 'NotAllowedError');
      player.isPlaying = true;
    },
    pause: () => {
      player.isPlaying = false;
    },
    load: vi.fn(() => {
      // Goes back to 0 so that the tests notice if `Playback` reads the position after `load()`
      // instead of before it.
      player.currentTime = 0;
    }),
    addEventListener: events.addEventListener.bind(events),
  };
  const dispatch = (event: string) => events.dispatchEvent(new Event(event));
  // The cast is needed because the fake lacks `src` and `error`. A missing `error` counts as no
  // failure in `connect`.
  return { player, dispatch, asPlayer: player as unknown as Player };
}

function connectPlayback(options?: { autoplay: Autoplay }) {
  const fake = createPlayer(options);
  const playback = new Playback();
  const disconnect = playback.connect(fake.asPlayer);
  return { ...fake, playback, disconnect };
}

describe('Playback', () => {
  it('plays only while the app is visible and no page covers the video', () => {
    const { player, playback } = connectPlayback();
    expect(player.isPlaying).toBe(true);
    playback.setCovered(true);
    playback.setAppHidden(true);
    // The app is still hidden here, so uncovering the video alone must not start it.
    playback.setCovered(false);
    expect(player.isPlaying).toBe(false);
    playback.setAppHidden(false);
    expect(player.isPlaying).toBe(true);
  });

  it('stays paused when the user returns to the app after pausing the video', () => {
    const { player, playback } = connectPlayback();
    playback.toggle();
    playback.setAppHidden(true);
    playback.setAppHidden(false);
    expect(player.isPlaying).toBe(false);
  });

  it('resumes on the first tap if the operating system has paused the video', () => {
    const { player, playback } = connectPlayback();
    // `shouldPlay` stays true, so `toggle` sees a player that is paused against its wish and plays
    // it instead of flipping the flag.
    player.isPlaying = false;
    playback.toggle();
    expect(player.isPlaying).toBe(true);
    playback.toggle();
    expect(player.isPlaying).toBe(false);
  });

  it('fast-forwards a playing video at double speed', () => {
    const { player, playback } = connectPlayback();
    playback.setFastForward(true);
    expect(player.playbackRate).toBe(2);
    playback.setFastForward(false);
    expect(player.playbackRate).toBe(1);
  });

  it('doesn’t fast-forward a paused video', () => {
    const { player, playback } = connectPlayback();
    playback.toggle();
    playback.setFastForward(true);
    expect(player.playbackRate).toBe(1);
  });

  it('starts at the given position', () => {
    const { player, dispatch, asPlayer } = createPlayer();
    new Playback({ start: 12 }).connect(asPlayer);
    dispatch('loadedmetadata');
    expect(player.currentTime).toBe(12);
  });

  it('continues at the same position in a new video element', () => {
    const { player, playback, disconnect } = connectPlayback();
    player.currentTime = 15;
    disconnect();
    const next = createPlayer();
    playback.connect(next.asPlayer);
    next.dispatch('loadedmetadata');
    expect(next.player.currentTime).toBe(15);
  });

  it('still starts at the given position if the video element was replaced before it could load', () => {
    const replaced = createPlayer();
    const playback = new Playback({ start: 12 });
    const disconnect = playback.connect(replaced.asPlayer);
    // The element is still at 0, so `position` falls back to the start value. Disconnecting then
    // keeps 12 rather than 0.
    expect(playback.position).toBe(12);
    disconnect();
    const next = createPlayer();
    playback.connect(next.asPlayer);
    next.dispatch('loadedmetadata');
    expect(next.player.currentTime).toBe(12);
  });

  it('seeks only when the user releases the slider', () => {
    const { player, dispatch, playback } = connectPlayback();
    playback.previewSeek(0.5);
    player.currentTime = 2;
    // Without the drag, this event would set the progress to 2 / 20 = 0.1.
    dispatch('timeupdate');
    expect(playback.progress).toBe(0.5);
    expect(player.currentTime).toBe(2);
    playback.finishSeek();
    expect(player.currentTime).toBe(DURATION / 2);
  });

  it('mutes the video if the browser doesn’t allow sound yet', async () => {
    const { player, playback } = connectPlayback({ autoplay: 'muted only' });
    await vi.waitFor(() => expect(player.isPlaying).toBe(true));
    expect(playback.isMuted).toBe(true);
  });

  it('shows the video as paused, not as loading, if power-saving mode prevents playing', async () => {
    // Two refusals are needed: the first one mutes the video and tries again, the second one, now
    // without sound, sets `shouldPlay` to false.
    const { playback } = connectPlayback({ autoplay: 'refused' });
    expect(playback.isLoading).toBe(true);
    await vi.waitFor(() => expect(playback).toMatchObject({ shouldPlay: false, isLoading: false }));
  });

  it('reports loading after a tap on a paused video, until the video can play', async () => {
    const { player, dispatch, playback } = connectPlayback({ autoplay: 'refused' });
    await vi.waitFor(() => expect(playback.shouldPlay).toBe(false));
    player.autoplay = 'allowed';
    playback.toggle();
    expect(player.isPlaying).toBe(true);
    expect(playback.isLoading).toBe(true);
    dispatch('canplay');
    expect(playback.isLoading).toBe(false);
  });
});

/**
 * Lets pending promise callbacks run first. The test below expects that something does not happen,
 * so it has no condition to wait for.
 */
const flushPromises = () => new Promise(setImmediate);
const networkError = () => new TypeError('Failed to fetch');
/**
 * An empty response has status 200, so the server counts as reachable unless a test makes a single
 * call fail.
 */
const fetch = vi.fn(async () => new Response());

describe('Playback after an error', () => {
  beforeEach(() => vi.stubGlobal('fetch', fetch));

  it('doesn’t retry if the video itself is broken, not the connection to the server', async () => {
    const { dispatch, playback } = connectPlayback();
    dispatch('error');
    expect(fetch).toHaveBeenCalledOnce();
    await flushPromises();
    expect(playback.hasFailed).toBe(true);
    expect(retryOnReconnect).not.toHaveBeenCalled();
  });

  it('plays on the first tap if the video failed while it was paused', () => {
    const { player, dispatch, playback } = connectPlayback();
    playback.toggle();
    // The failure leaves `shouldPlay` false, so the next tap has to set it and also load the video
    // again.
    dispatch('error');
    playback.toggle();
    expect(player.load).toHaveBeenCalledOnce();
    expect(player.isPlaying).toBe(true);
  });

  it('resumes at the same position when the server can be reached again', async () => {
    const { player, dispatch, playback } = connectPlayback();
    player.currentTime = 7;
    fetch.mockRejectedValueOnce(networkError());
    dispatch('error');
    await vi.waitFor(() => expect(retryOnReconnect).toHaveBeenCalled());
    expect(playback.hasFailed).toBe(true);

    const [retry] = vi.mocked(retryOnReconnect).mock.calls[0]!;
    retry();
    // `load` has put the element back to 0, and the saved 7 seconds are applied on this event.
    dispatch('loadedmetadata');
    expect(playback.hasFailed).toBe(false);
    expect(player).toMatchObject({ isPlaying: true, currentTime: 7 });
  });

  it('plays the video when a new URL replaces the expired URL', () => {
    const expired = createPlayer();
    const playback = new Playback();
    // The error is there before `connect` and no event follows, so `connect` has to read it from
    // the element.
    Object.assign(expired.player, { error: {} });
    const disconnect = playback.connect(expired.asPlayer);
    expect(playback.hasFailed).toBe(true);
    disconnect();

    const renewed = createPlayer();
    playback.connect(renewed.asPlayer);
    expect(playback.hasFailed).toBe(false);
    expect(renewed.player.isPlaying).toBe(true);
  });
});

describe('Playback of a stalled video', () => {
  // The tests step the clock exactly to this limit, so it must equal the time after which a
  // stalled video is checked.
  const STALL_TIMEOUT_MS = 15_000;

  beforeEach(() => {
    vi.stubGlobal('fetch', fetch);
    vi.useFakeTimers();
  });

  function stallPlayback() {
    const stalled = connectPlayback();
    // Makes the video ready first, so that `waiting` is a real change from playing to stalled.
    stalled.dispatch('canplay');
    stalled.player.currentTime = 7;
    stalled.dispatch('waiting');
    return stalled;
  }

  it('reloads the video after 15 seconds without data and resumes at the same position', async () => {
    const { player, dispatch } = stallPlayback();
    // The async variant also lets promises settle, which is needed because a `fetch` lies between
    // the timer and the reload.
    await vi.advanceTimersByTimeAsync(STALL_TIMEOUT_MS);
    dispatch('loadedmetadata');
    expect(player.load).toHaveBeenCalledOnce();
    expect(player).toMatchObject({ isPlaying: true, currentTime: 7 });
  });

  it('waits until the server can be reached before it reloads the video', async () => {
    fetch.mockRejectedValueOnce(networkError());
    const { player } = stallPlayback();
    await vi.advanceTimersByTimeAsync(STALL_TIMEOUT_MS);
    expect(fetch).toHaveBeenCalledOnce();
    expect(player.load).not.toHaveBeenCalled();
    // The first check failed at 15 seconds, so the next one comes at 30 seconds and succeeds.
    await vi.advanceTimersByTimeAsync(STALL_TIMEOUT_MS);
    expect(player.load).toHaveBeenCalledOnce();
  });

  it('doesn’t reload the video while new data arrives at least every 15 seconds', async () => {
    const { player, dispatch } = stallPlayback();
    await vi.advanceTimersByTimeAsync(STALL_TIMEOUT_MS - 1);
    // Restarts the wait at 14,999 ms. The next step ends at 29,998 ms, still 1 ms short of a full
    // wait since this event.
    dispatch('progress');
    await vi.advanceTimersByTimeAsync(STALL_TIMEOUT_MS - 1);
    expect(player.load).not.toHaveBeenCalled();
    await vi.advanceTimersByTimeAsync(1);
    expect(player.load).toHaveBeenCalledOnce();
  });

  it.each([
    ['plays again', (playing: ReturnType<typeof connectPlayback>) => playing.dispatch('canplay')],
    ['has no player any more', (playing: ReturnType<typeof connectPlayback>) => playing.disconnect()],
  ])('doesn’t reload a video that %s', async (_, change) => {
    const stalled = stallPlayback();
    change(stalled);
    await vi.advanceTimersByTimeAsync(4 * STALL_TIMEOUT_MS);
    expect(stalled.player.load).not.toHaveBeenCalled();
  });
});
