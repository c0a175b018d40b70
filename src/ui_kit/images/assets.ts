import { retryOnReconnect } from '@/api/client/untilReachable';

/** With another address a picture that is shown would be drawn anew: each keeps its first one. */
const addresses = new Map<string, string>();
let icons: Readonly<Record<string, string>> = {};

/** The address of a picture, by its place in the project: "assets/images/common_left.svg". */
export function assetUrl(name: string): string {
  const address = addresses.get(name) ?? addressOf(name);
  addresses.set(name, address);
  return address;
}

function addressOf(name: string): string {
  const icon = icons[name];
  if (icon) return `data:image/svg+xml,${encodeURIComponent(icon)}`;
  return import.meta.env.BASE_URL + name.replace(/^assets\//, '');
}

/** Has all icons there at once: a page that opens for the first time without a network has its own, too. */
export async function loadIcons(): Promise<void> {
  icons = (await import('./icons')).icons;
}

const held = new Map<string, HTMLImageElement>();

/**
 * Fetches a picture and keeps it: browsers forget a drawing that nothing shows, and to build it anew takes them a
 * frame. They know masks apart from the pictures of the same address.
 */
function hold(address: string, use: 'picture' | 'mask'): void {
  const key = `${use} ${address}`;
  if (held.has(key)) return;
  const picture = new Image();
  if (use === 'mask') picture.crossOrigin = 'anonymous';
  picture.src = address;
  picture.onerror = () => {
    held.delete(key);
    if (use === 'mask') retryOnReconnect(() => drawAnew(address));
  };
  held.set(key, picture);
}

/** A browser asks for a mask once. What the line has lost comes with a new style, whatever its address. */
function drawAnew(address: string): void {
  hold(address, 'mask');
  for (const icon of document.querySelectorAll<HTMLElement>(`[style*="${address}"]`)) {
    const { maskImage } = icon.style;
    icon.style.maskImage = 'none';
    // Read, so that the browser takes note of it.
    void getComputedStyle(icon).maskImage;
    icon.style.maskImage = maskImage;
  }
}

/** Like `assetUrl`, for pictures that come and go while a list scrolls. */
export function heldAssetUrl(name: string): string {
  const address = assetUrl(name);
  hold(address, 'picture');
  return address;
}

/** Like `assetUrl`, for what `Icon` draws. Only a picture tells that it didn't arrive; one that came with the code has. */
export function heldIconUrl(name: string): string {
  const address = assetUrl(name);
  if (!address.startsWith('data:')) hold(address, 'mask');
  return address;
}

/** Pictures that a page asks for with its code stand there when it is drawn, even if the network is gone by then. */
export function prefetchPictures(...names: string[]): void {
  for (const name of names) hold(assetUrl(name), 'picture');
}

/** The same for what `Icon` draws. */
export function prefetchIcons(...names: string[]): void {
  for (const name of names) hold(assetUrl(name), 'mask');
}
