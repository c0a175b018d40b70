/**
 * The Chinese font comes in a hundred parts, by how often characters are written. Text waits for its part, in place
 * of jumping from one font to another; the parts that nobody has asked for follow while the app has nothing to do.
 * To be awaited before the first text is drawn.
 */
export async function prepareChineseFont() {
  await import('@fontsource-variable/noto-sans-sc/index.css');
  const parts = [...document.fonts].filter((face) => face.family.includes('Noto Sans SC'));
  for (const part of parts) part.display = 'block';
  requestIdleCallback(() => loadAll(parts.reverse()));
}

async function loadAll(parts: FontFace[]) {
  for (const part of parts) await part.load().catch(() => undefined);
}
