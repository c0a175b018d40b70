import { existsSync } from 'node:fs';
import { expect, it } from 'vitest';
import { texts } from '@/app/texts/texts';
import { StickerIndex, stickerLabel } from './stickers';

it('has 62 stickers with existing pictures and the ids that other clients use', () => {
  const stickers = [...StickerIndex.values()];
  expect(stickers).toHaveLength(62);
  expect(stickers.filter(({ picture }) => !existsSync(picture))).toEqual([]);
  const names = ['1003', '1020', '2002', '2016', '3014', '3026'].map((id) => StickerIndex.get(id)?.name);
  expect(names).toEqual(['微笑', '吐', '冲', '吃奶', '鄙视', '爱了']);
});

it('gives every sticker an English name, which the app shows in English only', async () => {
  const labels = () =>
    ['1003', '1020', '2002', '2016', '3014', '3026'].map((id) => stickerLabel(StickerIndex.get(id)!));
  expect(labels()).toEqual(['微笑', '吐', '冲', '吃奶', '鄙视', '爱了']);
  await texts.use('en');
  expect(labels()).toEqual(['Smile', 'Sick', 'Let’s Go', 'Milk Time', 'Side-Eye', 'Love It']);
  const unnamed = [...StickerIndex.values()].filter(
    (sticker) => !/^[A-Z][\w’ -]+$/.test(stickerLabel(sticker)),
  );
  expect(unnamed).toEqual([]);
  await texts.use('zh');
});
