/*
 * Says how texts will break into lines without laying them out: that would cost a scrolling page more than all the
 * rest of a tile. Widths are told as factors of the text's size.
 */

/** A line may break after each: a Chinese character with the marks that stay at its end, or a word. */
const PIECES = /[\u2e80-\uffef][、。，．：；！？”’）》」』…～]*\s*|[^\s\u2e80-\uffef]+\s*/gu;
const CHINESE = /^[\u2e80-\uffef]/;

/** No tile shows more than the beginning of a long text. */
const SHOWN = 120;

export function textWidth(text: string): number {
  return widthsOf(text).reduce((sum, width) => sum + width, 0);
}

interface TextBox {
  width: number;
  height: number;
  lines: number;
  lineHeight: number;
}

/** The largest size down to the smallest at which a text fits its box without breaking a word. */
export function largestSize(text: string, box: TextBox, largest: number, smallest: number): number {
  const widths = widthsOf(text);
  for (let size = largest; size > smallest; size--) {
    const most = Math.min(box.lines, Math.floor(box.height / (size * box.lineHeight)));
    if (countLines(widths, box.width / size) <= most) return size;
  }
  return smallest;
}

function countLines(widths: readonly number[], room: number): number {
  let [lines, used] = [1, 0];
  for (const width of widths) {
    if (width > room) return Number.POSITIVE_INFINITY;
    if (used + width > room) [lines, used] = [lines + 1, 0];
    used += width;
  }
  return lines;
}

function widthsOf(text: string): number[] {
  const pieces = text.slice(0, SHOWN).match(PIECES) ?? [];
  return pieces.map((piece) => (CHINESE.test(piece) ? piece.length : measure(piece)));
}

/** Small letters stand further apart than large ones, in proportion: what fits like this fits at every size. */
const MEASURED_AT = 14;
let context: OffscreenCanvasRenderingContext2D | undefined;

/** Chinese characters are all as wide as high; everything else is asked of the font. */
function measure(word: string): number {
  if (!context) {
    context = new OffscreenCanvas(1, 1).getContext('2d')!;
    const family = getComputedStyle(document.documentElement).getPropertyValue('--font');
    context.font = `600 ${MEASURED_AT}px ${family}`;
  }
  return context.measureText(word).width / MEASURED_AT;
}
