const WIDTH = 164;
const FONT = '600 11.5px';

let context: OffscreenCanvasRenderingContext2D | undefined;

/** How many lines a tile gives the text under its cover: one where it fits, else two. */
export function textLines(text: string): 1 | 2 {
  if (!context) {
    context = new OffscreenCanvas(1, 1).getContext('2d')!;
    context.font = `${FONT} ${getComputedStyle(document.documentElement).getPropertyValue('--font')}`;
  }
  // No sixty letters are as narrow as a line.
  return context.measureText(text.slice(0, 60)).width > WIDTH ? 2 : 1;
}
