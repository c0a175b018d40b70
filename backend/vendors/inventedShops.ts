import { distanceKm, type Position } from '../places/regions';

export interface FoundPlace extends Position {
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

/** The size of the grid cells, in degrees (about one kilometer). Each cell has its own shops. */
const CELL_DEGREES = 0.01;
/** Each shop is this much farther from the middle of its cell than the previous one. */
const SHOP_DISTANCE_DEGREES = 0.0012;
/** The golden angle, in radians. Turning by it from shop to shop spreads them evenly in all directions. */
const SHOP_ANGLE = 2.4;

/**
 * Invents one shop of each kind around a position, and returns the nearest ones first. All positions in a grid
 * cell get the same shops.
 */
export function shopsAround(here: Position, { kinds, streets, write }: Shops): FoundPlace[] {
  const row = Math.round(here.lat / CELL_DEGREES);
  const column = Math.round(here.lng / CELL_DEGREES);
  // The factors are arbitrary. They only make the addresses look random.
  const seed = Math.abs(row * 31 + column);
  const invented = kinds.map((kind, n) => {
    const street = streets[(seed + n * 3) % streets.length]!;
    const houseNumber = 8 + ((seed + n * 37) % 300);
    const direction = seed + n * SHOP_ANGLE;
    const distance = (n + 1) * SHOP_DISTANCE_DEGREES;
    return {
      ...write(street, kind, houseNumber),
      lat: row * CELL_DEGREES + Math.sin(direction) * distance,
      lng: column * CELL_DEGREES + Math.cos(direction) * distance,
    };
  });
  return invented.sort((one, other) => distanceKm(here, one) - distanceKm(here, other));
}
