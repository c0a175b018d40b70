/** Photographs, and pictures rendered ahead. Every other still picture is a drawing, sharp at any size. */
const RENDERED =
  /(avatar_user|bg_msg_fresher|call_done|call_done_bg|call_start|club_list_bg|home_no_location_\w+|login_bg|shadow_(buy_bg_small|intro_bg)|user_bg_default|source\/vip_\w+)\.\w+$/;

/** The address of a picture, by the name under which the app knows it. */
export function assetUrl(name: string): string {
  const kind = RENDERED.test(name) ? '.webp' : '.svg';
  const path = name.replace(/^assets\//, '').replace('images/3.0x/', 'images/');
  return import.meta.env.BASE_URL + path.replace(/\.(png|jpg|webp)$/, kind);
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
  held.set(key, picture);
}

/** Like `assetUrl`, for pictures that come and go while a list scrolls. */
export function heldAssetUrl(name: string): string {
  const address = assetUrl(name);
  hold(address, 'picture');
  return address;
}

/** Pictures that a page asks for with its code stand there when it is drawn, even if the network is gone by then. */
export function fetchAhead(...names: string[]): void {
  for (const name of names) hold(assetUrl(name), 'picture');
}

/** The same for what `Icon` draws. */
export function fetchIconsAhead(...names: string[]): void {
  for (const name of names) hold(assetUrl(name), 'mask');
}
