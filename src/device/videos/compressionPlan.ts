/** How a video is made smaller. */
export interface CompressionPlan {
  /** In pixels, of the shorter side. */
  side: number;
  /** Pictures a second, at most. */
  frameRate: number;
}

/** The further a video is from its target, the fewer pictures share what there is. */
export function videoCompressionPlan(size: number, target: number): CompressionPlan {
  const ratio = size / target;
  if (ratio > 20) return { side: 640, frameRate: 20 };
  return { side: 720, frameRate: ratio > 10 ? 24 : 30 };
}

/** The second attempt, after one that came out too large. */
export const lowerPlan = ({ side, frameRate }: CompressionPlan): CompressionPlan => ({
  side: side === 720 ? 640 : 480,
  frameRate: Math.max(15, frameRate - 5),
});
