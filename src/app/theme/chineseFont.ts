/**
 * Loads the Chinese font, which is split into a hundred subsets by how common the characters are:
 *
 * 1. `prepareChineseFont` runs when the app starts. On a fast network, the browser then loads each subset
 *    when a text needs it. On a slow one, it loads none, and texts use the phone's own font.
 * 2. `loadFontForAppTexts` loads the subsets for the app's own texts when the first page is visible.
 * 3. `loadPostponedChineseFont` runs when the app's pages have loaded, so that the font doesn't delay them on
 *    a slow network.
 */
import styleSheetUrl from '@fontsource-variable/noto-sans-sc/index.css?url';

const family = 'Noto Sans SC Variable';
/** If the font's style sheet takes longer than this to load, the network counts as slow. */
const SLOW_NETWORK_MS = 500;
/** Texts whose font takes longer than this to load are shown in the phone's own font. */
const MAX_INVISIBLE_MS = 300;
/**
 * The `localStorage` key of a flag that is set while loading the font is postponed. The flag outlives a restart,
 * because the style sheet is then cached, so its loading time no longer shows whether the network is slow. It
 * is removed once the subsets for the app's own texts have loaded.
 */
const POSTPONED_KEY = 'awaits_chinese_font';

/** Lists the font's subsets. No subset loads while the `media` attribute is "not all". */
const styleSheet = document.createElement('link');

/**
 * Links the font's style sheet. Text stays invisible until its subset has loaded, so that the font doesn't
 * change visibly. On a slow network, that would take up to half a minute, so loading the font is postponed.
 */
export async function prepareChineseFont(): Promise<void> {
  await linkStyleSheet();
  if (isNetworkSlow()) localStorage.setItem(POSTPONED_KEY, 'true');
  if (localStorage.getItem(POSTPONED_KEY)) return;
  styleSheet.media = 'all';
  for (const subset of document.fonts) {
    if (subset.family.includes(family)) subset.display = 'block';
  }
  document.fonts.addEventListener('loading', showLateTextInPhoneFont);
}

/** Loads the font if that was postponed. Texts stay readable while their subsets load. */
export async function loadPostponedChineseFont(): Promise<void> {
  if (styleSheet.media === 'all') return;
  styleSheet.media = 'all';
  await loadFontForAppTexts();
}

function linkStyleSheet(): Promise<unknown> {
  Object.assign(styleSheet, { rel: 'stylesheet', media: 'not all', href: styleSheetUrl });
  return new Promise((resolve, reject) => {
    styleSheet.onload = resolve;
    styleSheet.onerror = reject;
    document.head.append(styleSheet);
  });
}

function isNetworkSlow(): boolean {
  // Use the duration of the network request. The time until `onload` would also depend on how busy the phone
  // is.
  const { duration = 0 } = performance.getEntriesByName(styleSheet.href).at(-1) ?? {};
  return duration > SLOW_NETWORK_MS;
}

/** Shows texts in the phone's own font if their subsets take too long to load. */
async function showLateTextInPhoneFont(): Promise<void> {
  while (document.fonts.status === 'loading') {
    const pending = [...document.fonts].filter(
      (subset) => subset.status === 'loading' && subset.display !== 'swap',
    );
    await new Promise((resolve) => setTimeout(resolve, MAX_INVISIBLE_MS));
    for (const subset of pending) subset.display = 'swap';
  }
}

/** Loads the font subsets for the app's own texts, after the subsets for the visible text. */
export async function loadFontForAppTexts(): Promise<void> {
  await document.fonts.ready;
  try {
    const { default: texts } = await import('../texts/zh.json');
    const loaded = await document.fonts.load(`14px "${family}"`, Object.values(texts).join(''));
    // While loading the font is postponed, the list is empty.
    if (loaded.length > 0) localStorage.removeItem(POSTPONED_KEY);
  } catch {
    // The phone is probably offline. The browser requests a missing subset again when a text needs it.
  }
}
