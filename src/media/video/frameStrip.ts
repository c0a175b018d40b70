const MAX_FRAMES = 15;

/** When the pictures of a strip are taken, in seconds: one for each second, and no more than fit. */
export function frameTimes(duration: number): number[] {
  const count = Math.min(Math.max(Math.floor(duration), 1), MAX_FRAMES);
  return Array.from({ length: count }, (_, index) => (index * duration) / count);
}

/** In design units: the strip, and how much wider than the others the chosen picture is. */
export const STRIP = 335;
export const WIDER = 10;

/** Which of the pictures lies under a finger; none beyond the end. */
export function frameAt(x: number, count: number, chosen: number): number | undefined {
  const width = (STRIP - WIDER) / count;
  let end = 0;
  for (let frame = 0; frame < count; frame++) {
    end += frame === chosen ? width + WIDER : width;
    if (end > x) return frame;
  }
  return undefined;
}
