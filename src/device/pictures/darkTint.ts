const SIDE = 48;

/** Darkens the colour, so that white text is readable even on the lightest part of the picture. */
const DARKENING = 0.6;

/**
 * Returns a dark shade of a picture's dominant colour. Undefined if the picture can't be decoded, or if it is light,
 * because its dark shade would look dirty.
 */
export async function darkTint(file: Blob): Promise<string | undefined> {
  const size = { resizeWidth: SIDE, resizeHeight: SIDE };
  const picture = await createImageBitmap(file, size).catch(() => undefined);
  if (!picture) return undefined;
  const context = new OffscreenCanvas(SIDE, SIDE).getContext('2d', { willReadFrequently: true })!;
  context.drawImage(picture, 0, 0);
  picture.close();
  const colour = dominantColour(context.getImageData(0, 0, SIDE, SIDE).data);
  return isDark(colour) ? `rgb(${colour.map((part) => Math.round(part * DARKENING)).join(' ')})` : undefined;
}

type Colour = [red: number, green: number, blue: number];

/** Groups similar colours, and returns the average of the largest group. */
export function dominantColour(pixels: ArrayLike<number>): Colour {
  const groups = new Map<number, [count: number, ...sum: Colour]>();
  for (let at = 0; at < pixels.length; at += 4) {
    const [red, green, blue] = [pixels[at]!, pixels[at + 1]!, pixels[at + 2]!];
    const key = ((red >> 5) << 6) | ((green >> 5) << 3) | (blue >> 5);
    const group = groups.get(key) ?? [0, 0, 0, 0];
    groups.set(key, [group[0] + 1, group[1] + red, group[2] + green, group[3] + blue]);
  }
  const [count, red, green, blue] = [...groups.values()].reduce((one, other) =>
    other[0] > one[0] ? other : one,
  );
  return [red / count, green / count, blue / count];
}

/** Uses the relative luminance that WCAG defines. */
function isDark(colour: Colour): boolean {
  const [red, green, blue] = colour.map((part) => {
    const share = part / 255;
    return share <= 0.03928 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4;
  }) as Colour;
  return (0.2126 * red + 0.7152 * green + 0.0722 * blue + 0.05) ** 2 <= 0.15;
}
