import { parseRichText } from './parseRichText';
import styles from './RichText.module.css';
import { StickerPicture } from './StickerPicture';

interface PreviewTextProps {
  text: string;
  stickerSize: number;
}

/**
 * What a message says, at the end of one line of a list or a banner: its stickers are drawn, and nothing in it can be
 * tapped. The line is a flexbox, so that each text is cut at its own end, also an Arabic one.
 */
export const PreviewText = ({ text, stickerSize }: PreviewTextProps) => (
  <bdi className={styles.preview}>
    {parseRichText(text, { links: true }).map((piece, index) => {
      // Pieces have no identity but their place.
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
