import { outsideApps } from './outsideApps';
import type { Position } from './positioning';

type Marker = Position & { title: string };

/**
 * The apps that can lead somebody to a place. Each opens by an address of its company: on a phone in the app itself
 * where it is installed, else in the browser. Some companies promise this only to those who say who asks.
 */
const addresses = {
  apple: ({ latitude, longitude, title }: Marker) =>
    `https://maps.apple.com/?ll=${latitude},${longitude}&q=${title}`,
  google: ({ latitude, longitude }: Marker) =>
    `https://www.google.com/maps/search/?api=1&query=${latitude},${longitude}`,
  waze: ({ latitude, longitude }: Marker) => `https://waze.com/ul?ll=${latitude},${longitude}`,
  yandex: ({ latitude, longitude }: Marker) => `https://yandex.com/maps/?pt=${longitude},${latitude}&z=16`,
  gaode: ({ latitude, longitude, title }: Marker) =>
    `https://uri.amap.com/marker?position=${longitude},${latitude}&name=${title}&callnative=1`,
  baidu: ({ latitude, longitude, title }: Marker) =>
    `https://api.map.baidu.com/marker?location=${latitude},${longitude}&title=${title}&content=${title}&output=html&src=webapp.quon.quon`,
  tencent: ({ latitude, longitude, title }: Marker) =>
    `https://apis.map.qq.com/uri/v1/marker?marker=coord:${latitude},${longitude};title:${title};addr:${title}&referer=Quon`,
  kakao: ({ latitude, longitude, title }: Marker) =>
    `https://map.kakao.com/link/map/${title},${latitude},${longitude}`,
};

export type NavigationApp = keyof typeof addresses;

export const navigationApps = Object.keys(addresses) as NavigationApp[];

/** False when it could not be opened. */
export const showInNavigationApp = (app: NavigationApp, { title, ...position }: Marker): boolean =>
  outsideApps.open(addresses[app]({ ...position, title: encodeURIComponent(title) }));
