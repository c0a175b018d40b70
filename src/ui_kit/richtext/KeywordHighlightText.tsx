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

/** One line of a search result. All occurrences of the keyword are highlighted, whatever their case. */
export function KeywordHighlightText({ text, keyword, bold, className = '' }: KeywordHighlightTextProps) {
  const highlight = (words: string) =>
    // The group in the pattern makes `split` keep the keyword: every second part is one.
    (keyword ? words.split(new RegExp(`(${escapeRegExp(keyword)})`, 'gi')) : [words]).map((part, index) =>
      index % 2 === 0 ? (
        part
      ) : (
        // biome-ignore lint/suspicious/noArrayIndexKey: the parts have no id
        <mark key={index} className={styles.keyword} data-bold={bold}>
          {part}
        </mark>
      ),
    );
  return (
    <bdi className={`${styles.line} ${className}`}>
      {parseRichText(text, { links: true }).map((piece, index) => {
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

const escapeRegExp = (text: string) => text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');
