import fontUrl from '@fontsource/noto-color-emoji/files/noto-color-emoji-emoji-400-normal.woff2?url';

const unicodeRange = 'U+200D, U+203C, U+2049, U+20E3, U+2122, U+2139, U+2194-2BFF, U+FE0F, U+1F000-1FAFF';

/**
 * Phones have an emoji font. On desktops without one, the app's own font loads when the first emoji is shown.
 */
export function prepareEmojiFont(): void {
  if (!hasColorEmoji())
    document.fonts.add(new FontFace('Noto Color Emoji', `url(${fontUrl})`, { unicodeRange }));
}

function hasColorEmoji(): boolean {
  const canvas = new OffscreenCanvas(16, 16).getContext('2d', { willReadFrequently: true })!;
  canvas.font = '16px sans-serif';
  canvas.textBaseline = 'top';
  canvas.fillText('\u{1F600}', 0, 0);
  const { data } = canvas.getImageData(0, 0, 16, 16);
  // Without an emoji font, the canvas shows a black box instead of a colored face.
  return data.some((value, index) => index % 4 !== 3 && value > 0);
}
