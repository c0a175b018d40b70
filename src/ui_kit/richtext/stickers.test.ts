import { existsSync } from 'node:fs';
import { expect, it } from 'vitest';
import { StickerIndex } from './stickers';

it('has a picture for each of its 62 stickers, under the number that other clients use', () => {
  const stickers = [...StickerIndex.values()];
  expect(stickers).toHaveLength(62);
  expect(stickers.filter(({ picture }) => !existsSync(picture))).toEqual([]);
  const names = ['1003', '1020', '2002', '2016', '3014', '3026'].map((id) => StickerIndex.get(id)?.name);
  expect(names).toEqual(['微笑', '吐', '冲', '吃奶', '鄙视', '爱了']);
});
