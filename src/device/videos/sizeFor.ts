interface Size {
  width: number;
  height: number;
}

/**
 * Scales a size down until its shorter side is at most `side`. Rounds to even numbers, because encoders don't
 * accept odd ones.
 */
export function sizeFor({ width, height }: Size, side: number): Size {
  const factor = Math.min(1, side / Math.min(width, height));
  const even = (length: number) => Math.round((length * factor) / 2) * 2;
  return { width: even(width), height: even(height) };
}
