/*
 * Draws messages that consist of text or of a single large sticker. Text has links, topics and
 * mentions, and collapses if it is long.
 */
import { observer } from 'mobx-react-lite';
import type { EmojiContent, TextContent } from '@/im/contents';
import { quotePreview } from '@/im/service/previews';
import { AppImage } from '@/ui_kit/images/AppImage';
import { ExpandableText, mayOverflow } from '@/ui_kit/richtext/ExpandableText';
import { RichText } from '@/ui_kit/richtext/RichText';
import { StickerIndex } from '@/ui_kit/richtext/stickers';
import styles from './Bubble.module.css';
import type { BubbleProps } from './BubbleProps';

/** Messages with more lines are collapsed. */
const MAX_LINES = 20;

export const TextBubble = observer(function TextBubble({ chat, content }: BubbleProps<TextContent>) {
  const text = { text: content.text, links: true, topics: true, mentions: chat.authors.mentions };
  // Text that can't exceed the limit is rendered directly, without the expandable wrapper. Both
  // branches use the same options and plate, so they look alike.
  if (!mayOverflow(content.text, MAX_LINES)) return <RichText {...text} className={styles.plate} />;
  return (
    <span className={styles.plate}>
      <ExpandableText {...text} maxLines={MAX_LINES} />
    </span>
  );
});

export const EmojiBubble = observer(function EmojiBubble({ content }: BubbleProps<EmojiContent>) {
  // The index is a number in the message but a string key in the table. An unknown sticker gets
  // the broken image picture.
  const sticker = StickerIndex.get(String(content.index));
  const path = sticker?.picture ?? 'assets/source/image_broken.svg';
  return <AppImage source="asset" path={path} width={145} fit="contain" alt={quotePreview(content)} />;
});
