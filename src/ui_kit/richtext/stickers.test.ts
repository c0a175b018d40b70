/*
 * Checks the table that `StickerIndex` is built from: its size, its pictures, some fixed ids and
 * the labels in both languages.
 */
import { existsSync } from 'node:fs';
import { afterEach, describe, expect, it } from 'vitest';
import { texts } from '@/app/texts/texts';
import { StickerIndex, stickerLabel } from './stickers';

const allStickers = [...StickerIndex.values()];

/** Stickers from the start and the end of each group. Their ids must be the same as in other clients. */
const knownStickers = [
  { id: '1003', chinese: '微笑', english: 'Smile' },
  { id: '1020', chinese: '吐', english: 'Sick' },
  { id: '2002', chinese: '冲', english: 'Let’s Go' },
  { id: '2016', chinese: '吃奶', english: 'Milk Time' },
  { id: '3014', chinese: '鄙视', english: 'Side-Eye' },
  { id: '3026', chinese: '爱了', english: 'Love It' },
];

// The language is shared state, so a test that switches to English must not affect the next one,
// which expects Chinese labels.
afterEach(() => texts.use('zh'));

describe('the sticker table', () => {
  it('has 62 stickers with existing pictures', () => {
    // The groups have 20, 16 and 26 stickers. A repeated id would overwrite an entry in the map
    // and lower the count.
    expect(allStickers).toHaveLength(62);
    expect(allStickers.filter(({ picture }) => !existsSync(picture))).toEqual([]);
  });

  it.each(knownStickers)('maps $id to the sticker $chinese ($english)', async ({ id, chinese, english }) => {
    const sticker = StickerIndex.get(id)!;
    expect(sticker.name).toBe(chinese);
    expect(stickerLabel(sticker)).toBe(chinese);
    await texts.use('en');
    expect(stickerLabel(sticker)).toBe(english);
  });

  it('has an English name for every sticker', async () => {
    await texts.use('en');
    // A missing English name gives an empty label, which fails this pattern.
    const isEnglish = (label: string) => /^[A-Z][\w’ -]+$/.test(label);
    expect(allStickers.map(stickerLabel).filter((label) => !isEnglish(label))).toEqual([]);
  });
});
