/*
 * Shows the groups of `StickerTable` as a row of tabs above pages that can be swiped. The index
 * `current` ties them together: a tab or a swipe sets it, and it decides whether the delete and
 * send keys appear, which happens only for a group of emoji. Taps inside a page end up at the chat
 * input in `target`.
 */
import { observer } from 'mobx-react-lite';
import { useDeferredValue, useState } from 'react';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage } from '@/ui_kit/images/AppImage';
import { SwipeTabs } from '@/ui_kit/panels/SwipeTabs';
import { type Sticker, StickerTable } from '@/ui_kit/richtext/stickers';
import type { ChatInputTarget } from '../input/ChatInputTarget';
import { EmojiKeys } from './EmojiKeys';
import { StickerGrid } from './StickerGrid';
import styles from './StickerPanel.module.css';

/** Tapping an emoji adds it to the text. Tapping a sticker sends it. */
export const StickerPanel = observer(function StickerPanel({ target }: { target: ChatInputTarget }) {
  const [current, setCurrent] = useState(0);
  // Renders only the selected group first, so that the panel opens without delay.
  const rendersAll = useDeferredValue(true, false);
  // An emoji is written into the text as its id in brackets, so the id 12 would add `[12]`.
  const type = ({ id }: Sticker) => target.input.append(`[${id}]`);
  const send = (sticker: Sticker) => void target.sendSticker(sticker);
  // Keeps the order of `StickerTable`, so `current` is a valid index for both lists.
  const groups = StickerTable.map(({ kind, tab, items }) => ({
    tab: <AppImage source="asset" path={tab} width={25} />,
    page: <StickerGrid kind={kind} stickers={items} onTap={kind === 'emoji' ? type : send} />,
  }));
  // While `rendersAll` is false, a page that isn't selected leaves `false` at its position, so the
  // remaining page keeps its index.
  return (
    <div className={styles.panel} data-testid="emoji_panel">
      <div role="tablist" className={styles.tabs}>
        {groups.map(({ tab }, index) => (
          <Pressable
            // biome-ignore lint/suspicious/noArrayIndexKey: the groups keep their order
            key={index}
            role="tab"
            label={`${t('sticker')} ${index + 1}`}
            aria-selected={index === current}
            className={styles.tab}
            onClick={() => setCurrent(index)}
          >
            {tab}
          </Pressable>
        ))}
      </div>
      <SwipeTabs selected={current} onSelect={setCurrent}>
        {groups.map(({ page }, index) => (rendersAll || index === current) && page)}
      </SwipeTabs>
      {StickerTable[current]?.kind === 'emoji' && <EmojiKeys target={target} />}
    </div>
  );
});
