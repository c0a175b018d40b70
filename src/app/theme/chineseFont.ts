const family = 'Noto Sans SC Variable';

/**
 * The Chinese font comes in a hundred parts, by how often characters are written. Text waits for its part in place
 * of jumping from one font to another. To be awaited before the first text is drawn.
 */
export async function prepareChineseFont(): Promise<void> {
  await import('@fontsource-variable/noto-sans-sc/index.css');
  for (const part of document.fonts) if (part.family.includes(family)) part.display = 'block';
  document.fonts.addEventListener('loading', showLateText);
}

/** Over a slow network text is shown in the phone's own font until the right one has come. */
async function showLateText(): Promise<void> {
  while (document.fonts.status === 'loading') {
    const awaited = [...document.fonts].filter(
      (part) => part.status === 'loading' && part.display !== 'swap',
    );
    await new Promise((resolve) => setTimeout(resolve, 300));
    for (const part of awaited) part.display = 'swap';
  }
}

/**
 * Has the parts there that the app's own texts need, once those that are on the screen have come. One that can't be
 * had is asked for again by the text that needs it.
 */
export async function fetchCommonCharacters(): Promise<void> {
  await document.fonts.ready;
  try {
    const { default: texts } = await import('../texts/zh.json');
    await document.fonts.load(`14px "${family}"`, Object.values(texts).join(''));
  } catch {
    // Without a network.
  }
}
