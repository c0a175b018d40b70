const graphemes = new Intl.Segmenter();

/** Shortens text to at most `maxLength` UTF-16 units, without cutting an emoji in two. */
export function truncateText(text: string, maxLength: number): string {
  if (text.length <= maxLength) return text;
  let end = 0;
  for (const { segment } of graphemes.segment(text)) {
    if (end + segment.length > maxLength) break;
    end += segment.length;
  }
  return text.slice(0, end);
}
