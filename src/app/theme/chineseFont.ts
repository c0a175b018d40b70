const FAMILY = 'Noto Sans SC Variable';

/**
 * The Chinese font comes in a hundred parts, by how often characters are written. Text waits for its part in place
 * of jumping from one font to another, so the parts that the app's own texts need are fetched ahead of them.
 * To be awaited before the first text is drawn.
 */
export async function prepareChineseFont() {
  await import('@fontsource-variable/noto-sans-sc/index.css');
  for (const part of document.fonts) if (part.family.includes(FAMILY)) part.display = 'block';
  requestIdleCallback(fetchCommonParts);
}

async function fetchCommonParts() {
  const { default: texts } = await import('../texts/zh.json');
  await document.fonts.load(`14px "${FAMILY}"`, Object.values(texts).join(''));
}
