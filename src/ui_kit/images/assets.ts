/** The address of a picture, by its place in the project: "assets/images/common_left.svg". */
export const assetUrl = (name: string): string => import.meta.env.BASE_URL + name.replace(/^assets\//, '');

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
  picture.onerror = () => held.delete(key);
  held.set(key, picture);
}

/** Like `assetUrl`, for pictures that come and go while a list scrolls. */
export function heldAssetUrl(name: string): string {
  const address = assetUrl(name);
  hold(address, 'picture');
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
