const MAX_FRAMES = 15;

/** The times of the frames in the cover strip, in seconds. There is one frame per second, up to a maximum. */
export function frameTimes(duration: number): number[] {
  const count = Math.min(Math.max(Math.floor(duration), 1), MAX_FRAMES);
  return Array.from({ length: count }, (_, index) => (index * duration) / count);
}

// In units of 1/375 of the screen width. These widths must match the style sheet of `VideoCoverStep`.
const STRIP_WIDTH = 335;
const SELECTED_EXTRA_WIDTH = 10;

/** Returns the index of the frame at this position on the strip, or undefined beyond its end. */
export function frameAt(x: number, count: number, selected: number): number | undefined {
  const width = (STRIP_WIDTH - SELECTED_EXTRA_WIDTH) / count;
  let end = 0;
  for (let frame = 0; frame < count; frame++) {
    end += frame === selected ? width + SELECTED_EXTRA_WIDTH : width;
    if (end > x) return frame;
  }
  return undefined;
}
