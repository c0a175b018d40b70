import { Fragment } from 'react';
import styles from './KeywordHighlightText.module.css';
import { parseRichText } from './parseRichText';
import { StickerPicture } from './StickerPicture';

interface KeywordHighlightTextProps {
  text: string;
  keyword: string;
  bold?: boolean;
  className?: string;
}

/** One line of a search result with the keyword in the theme's main colour, however it is written there. */
export function KeywordHighlightText({ text, keyword, bold, className = '' }: KeywordHighlightTextProps) {
  const highlight = (words: string) =>
    (keyword ? words.split(new RegExp(`(${asWritten(keyword)})`, 'gi')) : [words]).map((part, index) =>
      index % 2 === 0 ? (
        part
      ) : (
        // biome-ignore lint/suspicious/noArrayIndexKey: the places of a keyword have no identity but their order
        <mark key={index} className={styles.found} data-bold={bold}>
          {part}
        </mark>
      ),
    );
  return (
    <bdi className={`${styles.line} ${className}`}>
      {parseRichText(text, { links: true }).map((piece, index) => {
        // Nor have the pieces.
        const key = index;
        return piece.kind === 'sticker' ? (
          <StickerPicture key={key} sticker={piece.sticker} size={14} />
        ) : (
          <Fragment key={key}>{highlight(piece.text)}</Fragment>
        );
      })}
    </bdi>
  );
}

const asWritten = (keyword: string) => keyword.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');
