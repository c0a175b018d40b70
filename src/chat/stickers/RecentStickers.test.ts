/*
 * Checks the order, the limit and the storage of the recent stickers in a test app.
 */
import { expect, it } from 'vitest';
import { startTestApp } from '@/app/testApp';
import { StickerTable } from '@/ui_kit/richtext/stickers';
import { RecentStickers } from './RecentStickers';

it('remembers the last stickers, and moves none that is used again', async () => {
  const { services } = await startTestApp();
  const [first, second, ...others] = StickerTable[2]!.items;
  const recent = new RecentStickers(services);
  for (const sticker of [first!, second!, first!]) recent.add(sticker);
  expect(recent.stickers).toEqual([second, first]);

  for (const sticker of others.slice(0, 9)) recent.add(sticker);
  const later = new RecentStickers(services).stickers;
  expect(later).toHaveLength(10);
  // Nine new stickers on top of `[second, first]` make eleven, so `first`, the oldest, drops out
  // and `others[8]`, added last, leads.
  expect([later[0], later.at(-1)]).toEqual([others[8], second]);
});
