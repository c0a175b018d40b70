/** Photographs, and pictures rendered ahead. Every other still picture is a drawing, sharp at any size. */
const RENDERED =
  /(avatar_user|bg_msg_fresher|call_done|call_done_bg|call_start|club_list_bg|home_no_location_\w+|login_bg|shadow_(buy_bg_small|intro_bg)|user_bg_default|source\/vip_\w+)\.\w+$/;

/** The address of a picture, by the name under which the app knows it. */
export function assetUrl(name: string): string {
  const kind = RENDERED.test(name) ? '.webp' : '.svg';
  const path = name.replace(/^assets\//, '').replace('images/3.0x/', 'images/');
  return import.meta.env.BASE_URL + path.replace(/\.(png|jpg|webp)$/, kind);
}

/** Pictures that a page asks for with its code stand there when it is drawn, even if the network is gone by then. */
export function fetchAhead(...names: string[]): void {
  for (const name of names) new Image().src = assetUrl(name);
}

const builtIcons: HTMLImageElement[] = [];

/**
 * Has a page's icons built with its code, not while the page slides in. `Icon` draws them as masks: browsers fetch
 * those apart from the pictures of the same address.
 */
export function buildAhead(...names: string[]): void {
  for (const name of names) {
    const picture = new Image();
    picture.crossOrigin = 'anonymous';
    picture.src = assetUrl(name);
    builtIcons.push(picture);
  }
}

const held = new Map<string, HTMLImageElement>();

/**
 * Like `assetUrl`, for pictures that come and go while a list scrolls: browsers forget a drawing that nothing shows,
 * and to build it anew takes them a frame.
 */
export function heldAssetUrl(name: string): string {
  const address = assetUrl(name);
  if (!held.has(address)) {
    const picture = new Image();
    picture.src = address;
    held.set(address, picture);
  }
  return address;
}
