/** The picture is scaled down to a square with this side, because its details don't matter. */
const SIDE = 48;
/** Each color channel is divided into ranges of this size. Colors in the same ranges count as similar. */
const CHANNEL_RANGE = 32;

/** Pictures whose dominant color is lighter than this get no tint. */
const MAX_LUMINANCE = 0.3373;
/** Darkens the color, so that white text is readable even on the lightest part of the picture. */
const DARKENING = 0.6;

/**
 * Returns a dark shade of a picture's dominant color. Undefined if the picture can't be decoded, or if it is
 * light, because its dark shade would look dirty.
 */
export async function darkTint(file: Blob): Promise<string | undefined> {
  const size = { resizeWidth: SIDE, resizeHeight: SIDE };
  const picture = await createImageBitmap(file, size).catch(() => undefined);
  if (!picture) return undefined;
  const context = new OffscreenCanvas(SIDE, SIDE).getContext('2d', { willReadFrequently: true })!;
  context.drawImage(picture, 0, 0);
  picture.close();
  const color = dominantColor(context.getImageData(0, 0, SIDE, SIDE).data);
  if (luminanceOf(color) > MAX_LUMINANCE) return undefined;
  return `rgb(${color.map((channel) => Math.round(channel * DARKENING)).join(' ')})`;
}

type Color = [red: number, green: number, blue: number];

/** Groups similar colors, and returns the average of the largest group. `pixels` contains RGBA values. */
function dominantColor(pixels: ArrayLike<number>): Color {
  const groups = new Map<string, { count: number; red: number; green: number; blue: number }>();
  for (let index = 0; index < pixels.length; index += 4) {
    const color: Color = [pixels[index]!, pixels[index + 1]!, pixels[index + 2]!];
    const key = color.map((channel) => Math.floor(channel / CHANNEL_RANGE)).join(' ');
    const group = groups.get(key) ?? { count: 0, red: 0, green: 0, blue: 0 };
    group.count++;
    group.red += color[0];
    group.green += color[1];
    group.blue += color[2];
    groups.set(key, group);
  }
  const largest = [...groups.values()].reduce((one, other) => (other.count > one.count ? other : one));
  return [largest.red / largest.count, largest.green / largest.count, largest.blue / largest.count];
}

/** The relative luminance that WCAG defines, from 0 (black) to 1 (white). */
function luminanceOf(color: Color): number {
  const [red, green, blue] = color.map((channel) => {
    const share = channel / 255;
    return share <= 0.03928 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4;
  }) as Color;
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}
