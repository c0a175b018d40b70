import { expect, it, onTestFinished, vi } from 'vitest';
import { retryOnReconnect } from '@/api/client/untilReachable';
import { Playback, type Player } from './Playback';

vi.mock('@/api/client/untilReachable', () => ({ retryOnReconnect: vi.fn() }));

/** A player that a browser lets sound only if it may. */
function makePlayer({ maySound = true } = {}) {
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
      if (!maySound && !player.muted) throw new DOMException('', 'NotAllowedError');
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
  const tell = (name: string) => events.dispatchEvent(new Event(name));
  return { player, tell, asPlayer: player as unknown as Player };
}

it('plays only while it is seen, and goes on where it was', () => {
  const { player, tell, asPlayer } = makePlayer();
  const playback = new Playback({ start: 12 });
  const disconnect = playback.connect(asPlayer);
  tell('loadedmetadata');
  expect(player).toMatchObject({ isPlaying: true, currentTime: 12 });
  playback.setFast(true);
  expect(player.playbackRate).toBe(2);
  playback.setFast(false);
  playback.setCovered(true);
  playback.setAway(true);
  playback.setCovered(false);
  expect(player.isPlaying).toBe(false);
  playback.setAway(false);
  expect(player.isPlaying).toBe(true);
  playback.toggle();
  playback.setAway(true);
  playback.setAway(false);
  playback.setFast(true);
  expect(player).toMatchObject({ isPlaying: false, playbackRate: 1 });

  player.currentTime = 15;
  disconnect();
  const next = makePlayer();
  playback.connect(next.asPlayer);
  next.tell('loadedmetadata');
  expect(next.player.currentTime).toBe(15);
});

it('shows a video that comes by another address after the first one had expired', async () => {
  vi.stubGlobal('fetch', async () => new Response(null, { status: 403 }));
  const [old, fresh] = [makePlayer(), makePlayer()];
  const playback = new Playback();
  playback.connect(old.asPlayer)();
  Object.assign(old.player, { error: {} });
  const disconnect = playback.connect(old.asPlayer);
  expect(playback.hasFailed).toBe(true);
  disconnect();
  playback.connect(fresh.asPlayer);
  expect([playback.hasFailed, fresh.player.isPlaying]).toEqual([false, true]);
  vi.unstubAllGlobals();
});

it('follows a finger on the line only once it lets go', () => {
  const { player, tell, asPlayer } = makePlayer();
  const playback = new Playback();
  playback.connect(asPlayer);
  playback.drag(0.5);
  player.currentTime = 2;
  tell('timeupdate');
  expect(playback.progress).toBe(0.5);
  playback.drop();
  expect(player.currentTime).toBe(10);
});

it('plays without sound where a browser allows none yet', async () => {
  const { player, asPlayer } = makePlayer({ maySound: false });
  const playback = new Playback();
  playback.connect(asPlayer);
  await vi.waitFor(() => expect(player.isPlaying).toBe(true));
  expect(playback.isMuted).toBe(true);
});

it('goes on with one tap after the phone has stopped it', () => {
  const { player, asPlayer } = makePlayer();
  const playback = new Playback();
  playback.connect(asPlayer);
  player.isPlaying = false;
  playback.toggle();
  expect(player.isPlaying).toBe(true);
  playback.toggle();
  expect(player.isPlaying).toBe(false);
});

it('offers itself where a phone that saves power lets nothing play, and loads nothing before', async () => {
  const { player, tell, asPlayer } = makePlayer();
  const { play } = player;
  player.play = () => Promise.reject(new DOMException('', 'NotAllowedError'));
  const playback = new Playback();
  playback.connect(asPlayer);
  expect(playback.isLoading).toBe(true);
  await vi.waitFor(() => expect(playback).toMatchObject({ shouldPlay: false, isLoading: false }));
  player.play = play;
  playback.toggle();
  expect([player.isPlaying, playback.isLoading]).toEqual([true, true]);
  tell('canplay');
  expect(playback.isLoading).toBe(false);
});

it('goes on from where the line broke, once it is back, but not with what can’t be played', async () => {
  const reach = vi.fn(async () => new Response());
  vi.stubGlobal('fetch', reach);
  const { player, tell, asPlayer } = makePlayer();
  const playback = new Playback();
  playback.connect(asPlayer);
  player.currentTime = 7;
  tell('error');
  await vi.waitFor(() => expect(reach).toHaveBeenCalled());
  expect(retryOnReconnect).not.toHaveBeenCalled();

  reach.mockRejectedValueOnce(new TypeError('Failed to fetch'));
  tell('error');
  await vi.waitFor(() => expect(retryOnReconnect).toHaveBeenCalled());
  expect(playback.hasFailed).toBe(true);
  vi.mocked(retryOnReconnect).mock.calls[0]![0]();
  tell('loadedmetadata');
  expect([playback.hasFailed, player.isPlaying, player.currentTime]).toEqual([false, true, 7]);
  vi.unstubAllGlobals();
});

it('asks anew for what it waits for, from where it stopped, once its line is silent and another one isn’t', async () => {
  vi.useFakeTimers();
  const reach = vi.fn(async () => new Response());
  vi.stubGlobal('fetch', reach);
  onTestFinished(() => {
    vi.useRealTimers();
    vi.unstubAllGlobals();
  });
  const { player, tell, asPlayer } = makePlayer();
  const load = vi.spyOn(player, 'load');
  const playback = new Playback();
  const disconnect = playback.connect(asPlayer);
  tell('canplay');
  await vi.advanceTimersByTimeAsync(60_000);
  player.currentTime = 7;
  tell('waiting');
  await vi.advanceTimersByTimeAsync(10_000);
  tell('progress');
  await vi.advanceTimersByTimeAsync(10_000);
  expect(reach).not.toHaveBeenCalled();

  reach.mockRejectedValueOnce(new TypeError('Failed to fetch'));
  await vi.advanceTimersByTimeAsync(5000);
  expect([reach.mock.calls.length, load.mock.calls.length]).toEqual([1, 0]);
  await vi.advanceTimersByTimeAsync(15_000);
  tell('loadedmetadata');
  expect([load.mock.calls.length, player.isPlaying, player.currentTime]).toEqual([1, true, 7]);
  disconnect();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(load).toHaveBeenCalledTimes(1);
});
