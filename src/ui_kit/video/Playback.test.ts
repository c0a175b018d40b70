import { afterEach, expect, it, vi } from 'vitest';
import { retryOnReconnect } from '@/api/client/untilReachable';
import { Playback, type Player } from './Playback';

vi.mock('@/api/client/untilReachable', () => ({ retryOnReconnect: vi.fn() }));

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/** Creates a fake video element. `allowsSound` is false in browsers before the user's first tap. */
function createPlayer({ allowsSound = true } = {}) {
  const events = new EventTarget();
  const player = {
    muted: false,
    playbackRate: 1,
    currentTime: 0,
    duration: 20,
    isPlaying: false,
    get paused() {
      return !player.isPlaying;
    },
    play: async () => {
      if (!allowsSound && !player.muted) throw new DOMException('', 'NotAllowedError');
      player.isPlaying = true;
    },
    pause: () => {
      player.isPlaying = false;
    },
    load: () => {
      player.currentTime = 0;
    },
    addEventListener: events.addEventListener.bind(events),
  };
  const dispatch = (event: string) => events.dispatchEvent(new Event(event));
  return { player, dispatch, asPlayer: player as unknown as Player };
}

function connectPlayback(options?: { allowsSound: boolean }) {
  const fake = createPlayer(options);
  const playback = new Playback();
  const disconnect = playback.connect(fake.asPlayer);
  return { ...fake, playback, disconnect };
}

const networkError = () => new TypeError('Failed to fetch');

it('Playback plays only while the app is visible and no page covers the video', () => {
  const { player, playback } = connectPlayback();
  expect(player.isPlaying).toBe(true);
  playback.setCovered(true);
  playback.setAppHidden(true);
  playback.setCovered(false);
  expect(player.isPlaying).toBe(false);
  playback.setAppHidden(false);
  expect(player.isPlaying).toBe(true);
});

it('Playback stays paused after the app was hidden if the user has paused it', () => {
  const { player, playback } = connectPlayback();
  playback.toggle();
  playback.setAppHidden(true);
  playback.setAppHidden(false);
  expect(player.isPlaying).toBe(false);
});

it('Playback fast-forwards at double speed, but only while it plays', () => {
  const { player, playback } = connectPlayback();
  playback.setFastForward(true);
  expect(player.playbackRate).toBe(2);
  playback.setFastForward(false);
  playback.toggle();
  playback.setFastForward(true);
  expect(player.playbackRate).toBe(1);
});

it('Playback starts at the given position, and continues there with another player', () => {
  const { player, dispatch, asPlayer } = createPlayer();
  const playback = new Playback({ start: 12 });
  const disconnect = playback.connect(asPlayer);
  dispatch('loadedmetadata');
  expect(player.currentTime).toBe(12);

  player.currentTime = 15;
  disconnect();
  const next = createPlayer();
  playback.connect(next.asPlayer);
  next.dispatch('loadedmetadata');
  expect(next.player.currentTime).toBe(15);
});

it('Playback plays a failed video when it is connected to a player with a new address', async () => {
  vi.stubGlobal('fetch', async () => new Response(null, { status: 403 }));
  const [expired, renewed] = [createPlayer(), createPlayer()];
  const playback = new Playback();
  playback.connect(expired.asPlayer)();
  Object.assign(expired.player, { error: {} });
  const disconnect = playback.connect(expired.asPlayer);
  expect(playback.hasFailed).toBe(true);
  disconnect();
  playback.connect(renewed.asPlayer);
  expect([playback.hasFailed, renewed.player.isPlaying]).toEqual([false, true]);
});

it('Playback changes the position only when the user releases the slider', () => {
  const { player, dispatch, playback } = connectPlayback();
  playback.previewSeek(0.5);
  player.currentTime = 2;
  dispatch('timeupdate');
  expect(playback.progress).toBe(0.5);
  playback.finishSeek();
  expect(player.currentTime).toBe(10);
});

it('Playback mutes the video if the browser does not allow sound yet', async () => {
  const { player, playback } = connectPlayback({ allowsSound: false });
  await vi.waitFor(() => expect(player.isPlaying).toBe(true));
  expect(playback.isMuted).toBe(true);
});

it('one call of Playback.toggle resumes a video that the phone has paused', () => {
  const { player, playback } = connectPlayback();
  player.isPlaying = false;
  playback.toggle();
  expect(player.isPlaying).toBe(true);
  playback.toggle();
  expect(player.isPlaying).toBe(false);
});

it('Playback is paused and not loading if a phone in power-saving mode refuses to play', async () => {
  const { player, dispatch, asPlayer } = createPlayer();
  const { play } = player;
  player.play = () => Promise.reject(new DOMException('', 'NotAllowedError'));
  const playback = new Playback();
  playback.connect(asPlayer);
  expect(playback.isLoading).toBe(true);
  await vi.waitFor(() => expect(playback).toMatchObject({ shouldPlay: false, isLoading: false }));
  player.play = play;
  playback.toggle();
  expect([player.isPlaying, playback.isLoading]).toEqual([true, true]);
  dispatch('canplay');
  expect(playback.isLoading).toBe(false);
});

it('Playback retries a broken video only if its server could not be reached, and continues where it stopped', async () => {
  const fetch = vi.fn(async () => new Response());
  vi.stubGlobal('fetch', fetch);
  const { player, dispatch, playback } = connectPlayback();
  player.currentTime = 7;
  dispatch('error');
  await vi.waitFor(() => expect(fetch).toHaveBeenCalled());
  expect(retryOnReconnect).not.toHaveBeenCalled();

  fetch.mockRejectedValueOnce(networkError());
  dispatch('error');
  await vi.waitFor(() => expect(retryOnReconnect).toHaveBeenCalled());
  expect(playback.hasFailed).toBe(true);
  vi.mocked(retryOnReconnect).mock.calls[0]![0]();
  dispatch('loadedmetadata');
  expect([playback.hasFailed, player.isPlaying, player.currentTime]).toEqual([false, true, 7]);
});

it('Playback reloads a video that has got no data for 15 seconds, once its server can be reached', async () => {
  vi.useFakeTimers();
  const fetch = vi.fn(async () => new Response());
  vi.stubGlobal('fetch', fetch);
  const { player, dispatch, disconnect } = connectPlayback();
  const load = vi.spyOn(player, 'load');
  dispatch('canplay');
  await vi.advanceTimersByTimeAsync(60_000);
  player.currentTime = 7;
  dispatch('waiting');
  await vi.advanceTimersByTimeAsync(10_000);
  dispatch('progress');
  await vi.advanceTimersByTimeAsync(10_000);
  expect(fetch).not.toHaveBeenCalled();

  fetch.mockRejectedValueOnce(networkError());
  await vi.advanceTimersByTimeAsync(5000);
  expect([fetch.mock.calls.length, load.mock.calls.length]).toEqual([1, 0]);
  await vi.advanceTimersByTimeAsync(15_000);
  dispatch('loadedmetadata');
  expect([load.mock.calls.length, player.isPlaying, player.currentTime]).toEqual([1, true, 7]);
  disconnect();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(load).toHaveBeenCalledTimes(1);
});
