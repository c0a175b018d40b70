import address from '@fontsource-variable/noto-sans-sc/index.css?url';

const family = 'Noto Sans SC Variable';
/** If the font's style sheet takes longer than this to load, the network counts as slow. */
const SLOW_NETWORK_MS = 500;
/**
 * Stored in `localStorage` when the network was slow, until the parts for the app's own texts have loaded.
 */
const PENDING_FONT_KEY = 'awaits_chinese_font';

/** Links the style sheet that lists the font's parts. No part loads while its `media` is "not all". */
const styleSheet = document.createElement('link');

/**
 * The Chinese font is split into a hundred parts by how common the characters are. Text stays invisible until
 * its part has loaded, so that it doesn't visibly change its font. On a slow network, this would block all
 * pages for half a minute, so the phone's own font is used until the parts have loaded.
 */
export async function prepareChineseFont(): Promise<void> {
  Object.assign(styleSheet, { rel: 'stylesheet', media: 'not all', href: address });
  await new Promise((resolve, reject) => {
    styleSheet.onload = resolve;
    styleSheet.onerror = reject;
    document.head.append(styleSheet);
  });
  // Uses the network's own timing: a busy phone can take long to load a cached file.
  const { duration = 0 } = performance.getEntriesByName(styleSheet.href).at(-1) ?? {};
  if (duration > SLOW_NETWORK_MS) localStorage.setItem(PENDING_FONT_KEY, 'true');
  // At the next start, the style sheet comes from the cache, but the network may still be slow.
  if (localStorage.getItem(PENDING_FONT_KEY)) return;
  styleSheet.media = 'all';
  for (const part of document.fonts) if (part.family.includes(family)) part.display = 'block';
  document.fonts.addEventListener('loading', showLateText);
}

/**
 * Call this when the app's pages have loaded, so that the font doesn't delay them on a slow network. Texts
 * stay readable while their parts load.
 */
export async function releaseChineseFont(): Promise<void> {
  if (styleSheet.media === 'all') return;
  styleSheet.media = 'all';
  await fetchCommonCharacters();
}

/** If a part takes too long, shows its text in the phone's own font until the part has loaded. */
async function showLateText(): Promise<void> {
  while (document.fonts.status === 'loading') {
    const pending = [...document.fonts].filter(
      (part) => part.status === 'loading' && part.display !== 'swap',
    );
    await new Promise((resolve) => setTimeout(resolve, 300));
    for (const part of pending) part.display = 'swap';
  }
}

/**
 * Loads the parts that the app's own texts need, after those for the visible text. A part that fails is
 * requested again when a text needs it.
 */
export async function fetchCommonCharacters(): Promise<void> {
  await document.fonts.ready;
  try {
    const { default: texts } = await import('../texts/zh.json');
    const loaded = await document.fonts.load(`14px "${family}"`, Object.values(texts).join(''));
    if (loaded.length > 0) localStorage.removeItem(PENDING_FONT_KEY);
  } catch {
    // The phone is offline.
  }
}
