/** Pictures that no drawing could hold; every other still picture is an SVG, sharp at any size. */
const photographs = new Set(['assets/source/login_bg.webp', 'assets/images/home_no_location_center.png']);

/** The address of a picture, by the name under which the app knows it. */
export function assetUrl(name: string): string {
  const path = name.replace(/^assets\//, '').replace('images/3.0x/', 'images/');
  const served = photographs.has(name)
    ? path.replace(/\.\w+$/, '.webp')
    : path.replace(/\.(png|jpg|webp)$/, '.svg');
  return import.meta.env.BASE_URL + served;
}
