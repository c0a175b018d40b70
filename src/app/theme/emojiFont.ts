import address from '@fontsource/noto-color-emoji/files/noto-color-emoji-emoji-400-normal.woff2?url';

const unicodeRange = 'U+200D, U+203C, U+2049, U+20E3, U+2122, U+2139, U+2194-2BFF, U+FE0F, U+1F000-1FAFF';

/** Phones bring their own emoji. Where a desktop has none, ours load once one is written. */
export function prepareEmojiFont(): void {
  if (!hasColourEmoji())
    document.fonts.add(new FontFace('Noto Color Emoji', `url(${address})`, { unicodeRange }));
}

function hasColourEmoji(): boolean {
  const canvas = new OffscreenCanvas(16, 16).getContext('2d', { willReadFrequently: true })!;
  canvas.font = '16px sans-serif';
  canvas.textBaseline = 'top';
  canvas.fillText('\u{1F600}', 0, 0);
  const { data } = canvas.getImageData(0, 0, 16, 16);
  // A box in place of the face is black.
  return data.some((value, index) => index % 4 !== 3 && value > 0);
}
