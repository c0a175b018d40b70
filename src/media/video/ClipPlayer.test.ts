/*
 * Runs `ClipPlayer` on a fake video element whose position the tests set by hand. Animation frames
 * are replaced by fake timers, so a test decides when the player next looks at the position.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { Clip } from './Clip';
import { ClipPlayer, type VideoElement } from './ClipPlayer';

beforeEach(() => {
  vi.useFakeTimers();
  // The stub returns the handle of a timeout, which is why `clearTimeout` can stand in for
  // `cancelAnimationFrame`.
  vi.stubGlobal('requestAnimationFrame', (draw: () => void) => setTimeout(draw, 16));
  vi.stubGlobal('cancelAnimationFrame', clearTimeout);
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/** Plays seconds 10 to 40 of a video of 45 seconds, in a fake video element. */
function startClip() {
  // The player listens for `pause` events and calls `catch` on the result of `play`, so the fake
  // needs a real event target and an async `play`.
  const video = Object.assign(new EventTarget(), {
    currentTime: 0,
    duration: 45,
    play: vi.fn(async () => {}),
    pause: vi.fn(),
  });
  const clip = new Clip(45, { start: 10, end: 40 });
  const player = new ClipPlayer(clip);
  player.connect(video as unknown as VideoElement);
  player.toggle();
  return { video, clip, player };
}

it('a clip pauses at its end and then restarts at its beginning', () => {
  const { video, player } = startClip();
  expect(video.currentTime).toBe(10);
  // Just past the end, `contains` is false, so the next frame pauses. The playhead stays at 40.01
  // until the next start.
  video.currentTime = 40.01;
  vi.advanceTimersToNextTimer();
  expect(video.pause).toHaveBeenCalledOnce();
  expect(player).toMatchObject({ isPlaying: false, time: 40.01 });

  player.toggle();
  expect(video.currentTime).toBe(10);
  expect(player.isPlaying).toBe(true);
});

it('a clip that reaches to the rounded end of the video restarts at its beginning', () => {
  const { video, clip, player } = startClip();
  // The start follows to 45 - 30 = 15. At 44.6 the clip still contains the position, so only the
  // comparison with the video's duration causes the restart.
  clip.setEnd(45);
  // The browser pauses a video at its end.
  video.currentTime = video.duration = 44.6;
  video.dispatchEvent(new Event('pause'));
  player.toggle();
  expect(video.currentTime).toBe(15);
});

it('the button offers to play a clip again if the browser refuses to play it', async () => {
  const { video, player } = startClip();
  player.toggle();
  video.play.mockRejectedValueOnce(new DOMException('', 'NotAllowedError'));
  player.toggle();
  expect(player.isPlaying).toBe(true);
  // The rejection is handled asynchronously; advancing by zero lets its handler run.
  await vi.advanceTimersByTimeAsync(0);
  expect(player.isPlaying).toBe(false);
});
