const family = 'Noto Sans SC Variable';
/** In ms. A list of parts that takes longer comes over a slow network, and after the first text. */
const SLOW = 500;

/**
 * The Chinese font comes in a hundred parts, by how often characters are written. Text waits for its part in place
 * of jumping from one font to another, but whoever reads already in the phone's own font isn't interrupted.
 */
export async function prepareChineseFont(): Promise<void> {
  const asked = performance.now();
  await import('@fontsource-variable/noto-sans-sc/index.css');
  const display = performance.now() - asked < SLOW ? 'block' : 'swap';
  for (const part of document.fonts) if (part.family.includes(family)) part.display = display;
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
