import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { t } from '@/app/texts/texts';
import { AppButton } from '@/ui_kit/buttons/AppButton';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage } from '@/ui_kit/images/AppImage';
import { Icon } from '@/ui_kit/images/Icon';
import { StickerTable } from '@/ui_kit/richtext/stickers';
import type { ChatInputTarget } from '../input/ChatInputModel';
import styles from './StickerPanel.module.css';

/** Emoji for the text, and stickers that are sent at once. */
export const StickerPanel = observer(function StickerPanel({ target }: { target: ChatInputTarget }) {
  const [current, setCurrent] = useState(0);
  const { kind, items } = StickerTable[current]!;
  return (
    <div className={styles.panel} data-testid="emoji_panel">
      <div role="tablist" className={styles.tabs}>
        {StickerTable.map(({ tab }, index) => (
          <Pressable
            key={tab}
            role="tab"
            label={`${t('text00272')} ${index + 1}`}
            aria-selected={index === current}
            className={styles.tab}
            onClick={() => setCurrent(index)}
          >
            <AppImage source="asset" path={tab} width={25} />
          </Pressable>
        ))}
      </div>
      <div className={kind === 'emoji' ? styles.emoji : styles.stickers}>
        {items.map((sticker) => (
          <Pressable
            key={sticker.id}
            label={sticker.name}
            className={styles.item}
            onClick={() =>
              kind === 'emoji' ? target.draft.append(`[${sticker.id}]`) : void target.sendSticker(sticker)
            }
          >
            <AppImage source="asset" path={sticker.picture} width={kind === 'emoji' ? 33 : 61} />
            {kind === 'sticker' && sticker.name}
          </Pressable>
        ))}
      </div>
      {kind === 'emoji' && (
        <div className={styles.keys}>
          <AppButton
            kind="secondary"
            width={60}
            height={28}
            radius={14}
            label={t('text00024')}
            onClick={() => target.draft.deleteBackward()}
          >
            <Icon name="assets/images/message_delete.png" width={26} height={18} />
          </AppButton>
          <AppButton width={60} height={28} radius={14} labelSize={11} onClick={() => void target.sendText()}>
            {t('text00162')}
          </AppButton>
        </div>
      )}
    </div>
  );
});
