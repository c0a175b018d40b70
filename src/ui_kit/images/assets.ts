import { retryOnReconnect } from '@/api/client/untilReachable';

/** Each asset keeps its first address. With a new one, the browser would load and draw visible images again. */
const addresses = new Map<string, string>();
/** The SVG source of each icon. Empty until `loadIcons` has finished. */
let icons: Readonly<Record<string, string>> = {};

/** Returns the address of an asset by its path in the project, such as "assets/images/common_left.svg". */
export function assetUrl(name: string): string {
  const address = addresses.get(name) ?? createAddress(name);
  addresses.set(name, address);
  return address;
}

function createAddress(name: string): string {
  const icon = icons[name];
  if (icon) return `data:image/svg+xml,${encodeURIComponent(icon)}`;
  return import.meta.env.BASE_URL + name.replace(/^assets\//, '');
}

/** Loads all icons at once, so that pages which are first opened offline have theirs, too. */
export async function loadIcons(): Promise<void> {
  icons = (await import('./icons')).icons;
}

const preloaded = new Map<string, HTMLImageElement>();

/**
 * Loads an image and keeps it in memory. Browsers drop images that no element shows, and decoding them again takes a
 * whole frame. They cache masks separately from images with the same address.
 */
function preload(address: string, use: 'picture' | 'mask'): void {
  const key = `${use} ${address}`;
  if (preloaded.has(key)) return;
  const image = new Image();
  if (use === 'mask') image.crossOrigin = 'anonymous';
  image.src = address;
  image.onerror = () => {
    preloaded.delete(key);
    if (use === 'mask') retryOnReconnect(() => reloadMask(address));
  };
  preloaded.set(key, image);
}

/** Browsers don't retry a mask that failed to load, unless the element's style changes. */
function reloadMask(address: string): void {
  preload(address, 'mask');
  for (const icon of document.querySelectorAll<HTMLElement>(`[style*="${address}"]`)) {
    const { maskImage } = icon.style;
    icon.style.maskImage = 'none';
    // Reading the style makes the browser apply it. Otherwise it would notice no change.
    void getComputedStyle(icon).maskImage;
    icon.style.maskImage = maskImage;
  }
}

/** Like `assetUrl`, but keeps the image in memory. For images that come and go while a list scrolls. */
export function preloadedAssetUrl(name: string): string {
  const address = assetUrl(name);
  preload(address, 'picture');
  return address;
}

/** Like `preloadedAssetUrl`, for the masks of `Icon`. Preloading also detects masks that fail to load. */
export function preloadedIconUrl(name: string): string {
  const address = assetUrl(name);
  if (!address.startsWith('data:')) preload(address, 'mask');
  return address;
}

/** Loads the images of a page together with its code, so that they are there when it opens, even offline. */
export function prefetchPictures(...names: string[]): void {
  for (const name of names) preload(assetUrl(name), 'picture');
}

/** Like `prefetchPictures`, for the masks of `Icon`. */
export function prefetchIcons(...names: string[]): void {
  for (const name of names) preload(assetUrl(name), 'mask');
}
