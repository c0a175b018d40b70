import { retryOnReconnect } from '@/api/client/retryOnReconnect';

/**
 * The URL of each asset. The URL stays the same after `loadIconSources` has finished, because a new URL would
 * make the browser load and draw the visible images again.
 */
const urls = new Map<string, string>();
/** The SVG source of each icon. Empty until `loadIconSources` has finished. */
let iconSources: Readonly<Record<string, string>> = {};

/** Returns the URL of an asset by its path in the project, such as "assets/images/common_left.svg". */
export function assetUrl(name: string): string {
  const url = urls.get(name) ?? createUrl(name);
  urls.set(name, url);
  return url;
}

function createUrl(name: string): string {
  const iconSource = iconSources[name];
  if (iconSource) return `data:image/svg+xml,${encodeURIComponent(iconSource)}`;
  return import.meta.env.BASE_URL + name.replace(/^assets\//, '');
}

/** Loads all icons at once, so that a page has its icons even if the user first opens the page offline. */
export async function loadIconSources(): Promise<void> {
  iconSources = (await import('./icons')).icons;
}

/**
 * Loads images and keeps them in memory, so that they appear immediately, even offline. Browsers drop images
 * that no element shows, and decoding them again takes a whole frame.
 */
export function preloadPictures(...names: string[]): void {
  for (const name of names) preload(assetUrl(name), 'picture');
}

/** Like `preloadPictures`, but for `Icon`, which uses the image as a CSS mask. */
export function preloadIcons(...names: string[]): void {
  for (const name of names) preload(assetUrl(name), 'mask');
}

const preloaded = new Map<string, HTMLImageElement>();

function preload(url: string, use: 'picture' | 'mask'): void {
  // Browsers cache masks separately from other images with the same URL.
  const key = `${use} ${url}`;
  if (preloaded.has(key)) return;
  const image = new Image();
  if (use === 'mask') image.crossOrigin = 'anonymous';
  image.src = url;
  image.onerror = () => {
    preloaded.delete(key);
    if (use === 'mask') retryOnReconnect(() => reloadMask(url));
  };
  preloaded.set(key, image);
}

/** Browsers don't retry a mask that failed to load, unless the element's style changes. */
function reloadMask(url: string): void {
  preload(url, 'mask');
  for (const icon of document.querySelectorAll<HTMLElement>(`[style*="${url}"]`)) {
    const { maskImage } = icon.style;
    icon.style.maskImage = 'none';
    // Reading the style makes the browser apply "none". Without this line, the browser wouldn't notice a
    // change.
    void getComputedStyle(icon).maskImage;
    icon.style.maskImage = maskImage;
  }
}
