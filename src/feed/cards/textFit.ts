/*
 * Calculates how text breaks into lines. Measuring text in the DOM would cause a reflow, which takes longer
 * than rendering the rest of a tile and makes scrolling stutter. The widths of text are relative to the font
 * size: a Chinese character has a width of 1.
 */

/** Matches text that can't be broken across lines: a Chinese character with its punctuation, or a word. */
const UNBREAKABLE_PARTS = /[\u2e80-\uffef][、。，．：；！？”’）》」』…～]*\s*|[^\s\u2e80-\uffef]+\s*/gu;
/** The flag `u` matters: without it, the first half of an emoji would match. */
const CHINESE = /^[\u2e80-\uffef]/u;

/** Tiles show only the beginning of a long text, so the rest isn't measured. */
const MAX_MEASURED_CHARS = 120;

/**
 * Returns the width of text on a single line, relative to the font size. Only the first `MAX_MEASURED_CHARS`
 * characters count.
 */
export function textWidth(text: string): number {
  return measureParts(text).reduce((sum, width) => sum + width, 0);
}

/** `width` and `height` are in the same unit as the font size that `fitFontSize` returns. */
interface TextBox {
  width: number;
  height: number;
  maxLines: number;
  /** Relative to the font size. */
  lineHeight: number;
}

/** Returns the largest font size at which text fits into a box without breaking a word. */
export function fitFontSize(
  text: string,
  box: TextBox,
  { largest, smallest }: { largest: number; smallest: number },
): number {
  const partWidths = measureParts(text);
  for (let size = largest; size > smallest; size--) {
    const linesInBox = Math.floor(box.height / (size * box.lineHeight));
    const lineCount = countLines(partWidths, box.width / size);
    if (lineCount <= Math.min(linesInBox, box.maxLines)) return size;
  }
  return smallest;
}

/** Returns how many lines the parts fill, or infinity if one of them is wider than a line. */
function countLines(partWidths: readonly number[], maxWidth: number): number {
  let lines = 1;
  let lineWidth = 0;
  for (const width of partWidths) {
    if (width > maxWidth) return Number.POSITIVE_INFINITY;
    if (lineWidth + width > maxWidth) {
      lines++;
      lineWidth = 0;
    }
    lineWidth += width;
  }
  return lines;
}

function measureParts(text: string): number[] {
  const parts = text.slice(0, MAX_MEASURED_CHARS).match(UNBREAKABLE_PARTS) ?? [];
  // Chinese characters are as wide as the font size.
  return parts.map((part) => (CHINESE.test(part) ? part.length : measureWord(part)));
}

/**
 * Text is measured at this size. Small fonts have relatively wide letter spacing, so the width of larger text
 * is never underestimated.
 */
const MEASURED_FONT_SIZE = 14;
let context: OffscreenCanvasRenderingContext2D | undefined;

function measureWord(word: string): number {
  context ??= createMeasuringContext();
  return context.measureText(word).width / MEASURED_FONT_SIZE;
}

function createMeasuringContext(): OffscreenCanvasRenderingContext2D {
  const created = new OffscreenCanvas(1, 1).getContext('2d')!;
  const family = getComputedStyle(document.documentElement).getPropertyValue('--font');
  created.font = `600 ${MEASURED_FONT_SIZE}px ${family}`;
  return created;
}
