import { parseRichText } from './parseRichText';
import styles from './RichText.module.css';
import { StickerPicture } from './StickerPicture';

interface PreviewTextProps {
  text: string;
  stickerSize: number;
}

/**
 * A message on one line of a list or banner, with stickers but without links. Put it into a flexbox: then an Arabic
 * text is truncated at its left end.
 */
export const PreviewText = ({ text, stickerSize }: PreviewTextProps) => (
  <bdi className={styles.preview}>
    {parseRichText(text, { links: true }).map((piece, index) => {
      const key = index;
      return piece.kind === 'sticker' ? (
        <StickerPicture key={key} sticker={piece.sticker} size={stickerSize} />
      ) : (
        <span key={key} className={piece.kind === 'web' ? styles.web : undefined}>
          {piece.text}
        </span>
      );
    })}
  </bdi>
);
