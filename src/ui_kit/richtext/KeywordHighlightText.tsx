import styles from './KeywordHighlightText.module.css';

interface KeywordHighlightTextProps {
  text: string;
  keyword: string;
  bold?: boolean;
  className?: string;
}

/** One line of a search result with the keyword in the theme's main colour. */
export function KeywordHighlightText({ text, keyword, bold, className = '' }: KeywordHighlightTextProps) {
  const [start, ...rest] = keyword ? text.split(keyword) : [text];
  return (
    <span className={`${styles.line} ${className}`}>
      {start}
      {rest.map((after, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the places of a keyword have no identity but their order
        <span key={index}>
          <mark className={styles.found} data-bold={bold}>
            {keyword}
          </mark>
          {after}
        </span>
      ))}
    </span>
  );
}
