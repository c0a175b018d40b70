import type { Position } from '../places/regions';

export interface Place extends Position {
  name: string;
  address: string;
}

/** The words from which the names and addresses of shops are combined. */
export interface Shops {
  kinds: string[];
  streets: string[];
  write: (street: string, kind: string, number: number) => { name: string; address: string };
}

export const chineseShops: Shops = {
  kinds: [
    '便利店',
    '咖啡馆',
    '地铁站',
    '社区公园',
    '书店',
    '面馆',
    '健身房',
    '花店',
    '图书馆',
    '菜市场',
    '影城',
    '药房',
  ],
  streets: [
    '人民路',
    '中山路',
    '解放路',
    '和平路',
    '建设路',
    '文化路',
    '长江路',
    '新华路',
    '青年路',
    '湖滨路',
  ],
  write: (street, kind, number) => ({ name: `${street}${kind}`, address: `${street}${number}号` }),
};

export const otherShops: Shops = {
  kinds: ['Café', 'Station', 'Park', 'Bookshop', 'Bakery', 'Gym', 'Library', 'Market', 'Cinema', 'Pharmacy'],
  streets: [
    'Station Road',
    'Church Street',
    'Park Avenue',
    'Mill Lane',
    'Market Street',
    'River Walk',
    'High Street',
  ],
  write: (street, kind, number) => ({ name: `${street} ${kind}`, address: `${number} ${street}` }),
};

/** Invents shops around a position. Nearby positions get the same shops. */
export function shopsAround(here: Position, { kinds, streets, write }: Shops): Place[] {
  const seed = Math.round(here.lat * 100) * 31 + Math.round(here.lng * 100);
  return kinds.map((kind, n) => {
    const direction = (n * 2.4 + seed) % (2 * Math.PI);
    const distance = 0.0012 * (n + 1);
    const street = streets[Math.abs(seed + n * 3) % streets.length]!;
    const place = {
      lat: here.lat + Math.sin(direction) * distance,
      lng: here.lng + Math.cos(direction) * distance,
    };
    return { ...write(street, kind, 8 + ((Math.abs(seed) + n * 37) % 300)), ...place };
  });
}
