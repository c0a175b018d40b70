import { observer } from 'mobx-react-lite';
import { AppImage } from '@/ui_kit/images/AppImage';
import { RichText } from '@/ui_kit/richtext/RichText';
import { StickerIndex } from '@/ui_kit/richtext/stickers';
import styles from './Bubble.module.css';
import type { BubbleProps } from './BubbleProps';

export const TextBubble = observer(function TextBubble({ chat, content }: BubbleProps<11>) {
  return <RichText text={content.text} links topics mentions={chat.people} className={styles.plate} />;
});

export function EmojiBubble({ content }: BubbleProps<12>) {
  const sticker = StickerIndex.get(String(content.index));
  const path = sticker?.picture ?? 'assets/source/image_broken.svg';
  return <AppImage source="asset" path={path} width={145} fit="contain" alt={`[${content.data}]`} />;
}
