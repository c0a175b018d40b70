import { Fragment } from 'react';
import styles from './KeywordHighlightText.module.css';
import { parseRichText } from './parseRichText';
import { StickerPicture } from './StickerPicture';
import { splitAtKeyword } from './splitAtKeyword';

interface KeywordHighlightTextProps {
  text: string;
  keyword: string;
  bold?: boolean;
  className?: string;
}

/** One line of a search result. All occurrences of the keyword are highlighted, ignoring case and accents. */
export function KeywordHighlightText({ text, keyword, bold, className = '' }: KeywordHighlightTextProps) {
  return (
    <bdi className={`${styles.line} ${className}`}>
      {parseRichText(text, { links: true }).map((piece, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: pieces have no id
        <Fragment key={index}>
          {piece.kind === 'sticker' ? (
            <StickerPicture sticker={piece.sticker} size={14} />
          ) : (
            <Highlighted text={piece.text} keyword={keyword} bold={bold} />
          )}
        </Fragment>
      ))}
    </bdi>
  );
}

function Highlighted({ text, keyword, bold }: KeywordHighlightTextProps) {
  if (keyword === '') return text;
  return splitAtKeyword(text, keyword).map((part, index) => {
    const isKeyword = index % 2 === 1;
    if (!isKeyword) return part;
    return (
      // biome-ignore lint/suspicious/noArrayIndexKey: the parts have no id
      <mark key={index} className={styles.keyword} data-bold={bold}>
        {part}
      </mark>
    );
  });
}
