import address from '@fontsource-variable/noto-sans-sc/index.css?url';

const family = 'Noto Sans SC Variable';
/** In ms. A list of parts that takes longer comes over a slow network. */
const SLOW = 500;
/** Stands on the phone from a start over a slow network until the parts for the app's own texts have come. */
const AWAITED = 'awaits_chinese_font';

/** The list of its parts: none comes before it counts. */
const parts = document.createElement('link');

/**
 * The Chinese font comes in a hundred parts, by how often characters are written. Text waits for its part in place
 * of jumping from one font to another. On a slow network a few parts would hold up all pages for half a minute: there
 * the phone's own font has to do until they have come.
 */
export async function prepareChineseFont(): Promise<void> {
  Object.assign(parts, { rel: 'stylesheet', media: 'not all', href: address });
  await new Promise((resolve, reject) => {
    parts.onload = resolve;
    parts.onerror = reject;
    document.head.append(parts);
  });
  // A busy phone that has it already is no slow network.
  const { duration = 0 } = performance.getEntriesByName(parts.href).at(-1) ?? {};
  if (duration > SLOW) localStorage.setItem(AWAITED, 'true');
  // The next start has the list at once, and still the same network.
  if (localStorage.getItem(AWAITED)) return;
  parts.media = 'all';
  for (const part of document.fonts) if (part.family.includes(family)) part.display = 'block';
  document.fonts.addEventListener('loading', showLateText);
}

/** The app's pages are there: now the font may take the line. Whoever reads meanwhile isn't interrupted. */
export async function releaseChineseFont(): Promise<void> {
  if (parts.media === 'all') return;
  parts.media = 'all';
  await fetchCommonCharacters();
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
    const loaded = await document.fonts.load(`14px "${family}"`, Object.values(texts).join(''));
    if (loaded.length > 0) localStorage.removeItem(AWAITED);
  } catch {
    // Without a network.
  }
}
