import { outsideApps } from './outsideApps';
import type { Position } from './positioning';

type Marker = Position & { title: string };

/**
 * Links that show a place in a navigation app, or on its website if the app isn't installed. Some of these
 * apps require the name of the calling app in the link.
 */
const links = {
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

export type NavigationApp = keyof typeof links;

export const navigationApps = Object.keys(links) as NavigationApp[];

/** Returns false if the link couldn't be opened. */
export const showInNavigationApp = (app: NavigationApp, { title, ...position }: Marker): boolean =>
  outsideApps.open(links[app]({ ...position, title: encodeURIComponent(title) }));
