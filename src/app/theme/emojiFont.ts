/** Phones bring their own emoji. Where a desktop has none, ours load once one is written. */
export async function prepareEmojiFont(): Promise<void> {
  if (!hasColourEmoji()) await import('./emojiFont.css');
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
