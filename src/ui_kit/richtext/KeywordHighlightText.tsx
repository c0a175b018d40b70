import styles from './KeywordHighlightText.module.css';

interface KeywordHighlightTextProps {
  text: string;
  keyword: string;
  bold?: boolean;
  className?: string;
}

/** One line of a search result with the keyword in the theme's main colour, however it is written there. */
export function KeywordHighlightText({ text, keyword, bold, className = '' }: KeywordHighlightTextProps) {
  const parts = keyword ? text.split(new RegExp(`(${asWritten(keyword)})`, 'gi')) : [text];
  return (
    <span className={`${styles.line} ${className}`}>
      {parts.map((part, index) =>
        index % 2 === 0 ? (
          part
        ) : (
          // biome-ignore lint/suspicious/noArrayIndexKey: the places of a keyword have no identity but their order
          <mark key={index} className={styles.found} data-bold={bold}>
            {part}
          </mark>
        ),
      )}
    </span>
  );
}

const asWritten = (keyword: string) => keyword.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');
