interface Size {
  width: number;
  height: number;
}

/** The size of a video whose shorter side measures no more than this; encoders want even lengths. */
export function sizeFor({ width, height }: Size, side: number): Size {
  const factor = Math.min(1, side / Math.min(width, height));
  const even = (length: number) => Math.round((length * factor) / 2) * 2;
  return { width: even(width), height: even(height) };
}
