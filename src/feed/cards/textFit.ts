/*
 * Calculates how texts break into lines. Letting the browser lay them out would take longer than rendering
 * the rest of a tile, and scrolling would stutter. All widths are relative to the font size.
 */

/**
 * Parts of a text between which a line may break: a Chinese character with the punctuation after it, or a
 * word.
 */
const PIECES = /[\u2e80-\uffef][、。，．：；！？”’）》」』…～]*\s*|[^\s\u2e80-\uffef]+\s*/gu;
const CHINESE = /^[\u2e80-\uffef]/;

/** Tiles show only the beginning of long texts. */
const MAX_MEASURED_CHARS = 120;

export function textWidth(text: string): number {
  return measurePieces(text).reduce((sum, width) => sum + width, 0);
}

interface TextBox {
  width: number;
  height: number;
  lines: number;
  lineHeight: number;
}

/** Returns the largest font size at which a text fits into a box without breaking a word. */
export function fitFontSize(text: string, box: TextBox, largest: number, smallest: number): number {
  const widths = measurePieces(text);
  for (let size = largest; size > smallest; size--) {
    const maxLines = Math.min(box.lines, Math.floor(box.height / (size * box.lineHeight)));
    if (countLines(widths, box.width / size) <= maxLines) return size;
  }
  return smallest;
}

function countLines(widths: readonly number[], maxWidth: number): number {
  let lines = 1;
  let lineWidth = 0;
  for (const width of widths) {
    if (width > maxWidth) return Number.POSITIVE_INFINITY;
    if (lineWidth + width > maxWidth) {
      lines++;
      lineWidth = 0;
    }
    lineWidth += width;
  }
  return lines;
}

function measurePieces(text: string): number[] {
  const pieces = text.slice(0, MAX_MEASURED_CHARS).match(PIECES) ?? [];
  return pieces.map((piece) => (CHINESE.test(piece) ? piece.length : measureWord(piece)));
}

/**
 * Fonts have relatively wider spacing at small sizes, so texts that fit at this small size fit at the larger
 * ones too.
 */
const MEASURED_FONT_SIZE = 14;
let context: OffscreenCanvasRenderingContext2D | undefined;

/** Only for words in other scripts: Chinese characters are as wide as the font size. */
function measureWord(word: string): number {
  if (!context) {
    context = new OffscreenCanvas(1, 1).getContext('2d')!;
    const family = getComputedStyle(document.documentElement).getPropertyValue('--font');
    context.font = `600 ${MEASURED_FONT_SIZE}px ${family}`;
  }
  return context.measureText(word).width / MEASURED_FONT_SIZE;
}
