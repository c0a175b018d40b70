import { parseRichText } from './parseRichText';
import styles from './RichText.module.css';
import { StickerPicture } from './StickerPicture';

interface PreviewTextProps {
  text: string;
  stickerSize: number;
}

/**
 * A message on one line of a list or banner, with stickers but without links. Its parent must be a flexbox,
 * so that Arabic text is truncated at its left end.
 */
export const PreviewText = ({ text, stickerSize }: PreviewTextProps) => (
  <bdi className={styles.preview}>
    {parseRichText(text, { links: true }).map((piece, index) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: pieces have no id
      <span key={index} className={piece.kind === 'web' ? styles.web : undefined}>
        {piece.kind === 'sticker' ? (
          <StickerPicture sticker={piece.sticker} size={stickerSize} />
        ) : (
          piece.text
        )}
      </span>
    ))}
  </bdi>
);
