/*
 * Shows the quote as a line of sender and text, with a button that removes it. It keeps no state:
 * both taps go to callbacks, and the strip stays until its parent stops rendering it.
 */
import { observer } from 'mobx-react-lite';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { Icon } from '@/ui_kit/images/Icon';
import { PreviewText } from '@/ui_kit/richtext/PreviewText';
import type { InputQuote } from './ChatInputTarget';
import styles from './QuoteStrip.module.css';

interface QuoteStripProps {
  quote: InputQuote;
  onClear: () => void;
  onShow?: () => void;
}

/** Shows the message that the user is replying to, above the text field. */
export const QuoteStrip = observer(function QuoteStrip({ quote, onClear, onShow }: QuoteStripProps) {
  // Only `quote.line` goes through `PreviewText`, so sticker codes in the sender's name stay plain
  // text. Without `onShow`, the line has no click handler.
  return (
    <div className={styles.strip} data-testid="input_quote">
      <Pressable press="none" className={styles.line} onClick={onShow}>
        {quote.title}: <PreviewText text={quote.line} stickerSize={14} />
      </Pressable>
      <Pressable label={t('deleteIt')} onClick={onClear}>
        <Icon name="assets/images/convo_reply_clear_14.svg" width={14} color="var(--placeholder)" />
      </Pressable>
    </div>
  );
});
