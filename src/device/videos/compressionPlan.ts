/** The limits for a compressed video. */
export interface CompressionPlan {
  /** The length of the shorter side, in pixels. */
  side: number;
  /** The maximum number of frames per second. */
  frameRate: number;
}

/** Strongly compressed videos keep fewer frames, so that each frame still looks good. */
export function videoCompressionPlan(size: number, target: number): CompressionPlan {
  const ratio = size / target;
  if (ratio > 20) return { side: 640, frameRate: 20 };
  return { side: 720, frameRate: ratio > 10 ? 24 : 30 };
}

/** The plan for a second attempt, if the first result is too large. */
export const lowerPlan = ({ side, frameRate }: CompressionPlan): CompressionPlan => ({
  side: side === 720 ? 640 : 480,
  frameRate: Math.max(15, frameRate - 5),
});
