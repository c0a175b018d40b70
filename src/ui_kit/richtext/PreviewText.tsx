import { assetUrl } from '../images/assets';
import { w } from '../layout/units';
import { parseRichText } from './parseRichText';
import styles from './RichText.module.css';

interface PreviewTextProps {
  text: string;
  stickerSize: number;
}

/** What a message says, on one line of a list or a banner: its stickers are drawn, and nothing in it can be tapped. */
export function PreviewText({ text, stickerSize }: PreviewTextProps) {
  const size = { width: w(stickerSize), height: w(stickerSize) };
  return parseRichText(text, { links: true }).map((piece, index) => {
    // Pieces have no identity but their place.
    const key = index;
    if (piece.kind === 'sticker') {
      const source = assetUrl(piece.sticker.picture);
      return <img key={key} className={styles.sticker} style={size} src={source} alt={piece.text} />;
    }
    return (
      <span key={key} className={piece.kind === 'web' ? styles.web : undefined}>
        {piece.text}
      </span>
    );
  });
}
