import type { Page } from 'playwright-core';

/** Waits until nothing on the page moves, except endless animations such as loading indicators. */
export const untilStill = (page: Page) =>
  page.evaluate(async () => {
    const nextFrame = () => new Promise(requestAnimationFrame);
    const ends = ({ effect }: Animation) => effect?.getComputedTiming().endTime !== Number.POSITIVE_INFINITY;
    const findRunning = () =>
      document.getAnimations().filter((animation) => animation.playState === 'running' && ends(animation));
    let running: Animation[] = [];
    do {
      await Promise.allSettled(running.map(({ finished }) => finished));
      // The page may render and start another animation in response to a tap or to the end of an animation.
      for (let frame = 0; frame < 3; frame++) await nextFrame();
      running = findRunning();
    } while (running.length > 0);
  });
