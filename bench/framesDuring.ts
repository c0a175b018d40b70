import type { Page } from 'playwright-core';

/** Returns the duration in milliseconds of each frame that the browser draws during an action. */
export async function framesDuring(page: Page, act: () => Promise<unknown>): Promise<number[]> {
  const recording = await page.evaluateHandle(() => {
    const starts: number[] = [];
    const onFrame = (start: number) => {
      starts.push(start);
      recording.request = requestAnimationFrame(onFrame);
    };
    const recording = { starts, request: requestAnimationFrame(onFrame) };
    return recording;
  });
  await act();
  return recording.evaluate(({ starts, request }) => {
    cancelAnimationFrame(request);
    return starts.slice(1).map((start, index) => start - starts[index]!);
  });
}
