import { observer } from 'mobx-react-lite';
import { type CSSProperties, type ReactNode, useEffect, useMemo, useState } from 'react';
import { t } from '@/app/texts/texts';
import { Icon } from '../images/Icon';
import styles from './ExpandableText.module.css';
import { holdText } from './holdText';
import { type MarkupOptions, parseRichText } from './parseRichText';
import { Pieces } from './RichText';
import { watchLength } from './watchLength';

interface ExpandableTextProps extends MarkupOptions {
  text: string;
  /** Stands before the text, on its first line. */
  before?: ReactNode;
  /** How many lines show while it is folded. */
  maxLines?: number;
  /** What unfolds it: words, words that leave no way back, or an arrow. */
  toggle?: 'words' | 'once' | 'arrow';
  expandLabel?: string;
  /** In place of unfolding. */
  onExpand?: () => void;
  /** Hears of a text that leaves unfolded, too: it comes back folded. */
  onToggle?: (expanded: boolean) => void;
  /** Size, line height and colour; --toggle-size if the words that unfold the text have a size of their own. */
  className?: string;
}

/** Whether a text may need more lines. The many that don't, in a list that scrolls, are spared the measuring. */
export const isLong = (text: string, lines: number): boolean =>
  text.length > lines * 15 || text.split('\n', lines + 1).length > lines;

/** Empty lines upon empty lines. One of them parts two paragraphs as well. */
const GAPS = /\n([^\S\n]*\n){2,}/g;

/** A long text that is folded until somebody wants to read on. A short one shows nothing of this. */
export const ExpandableText = observer(function ExpandableText(props: ExpandableTextProps) {
  const { text, before, maxLines = 5, toggle = 'words', links, mentions, topics, className = '' } = props;
  const { onToggle } = props;
  const [expanded, setExpanded] = useState(false);
  useEffect(() => {
    if (!expanded) return;
    onToggle?.(true);
    return () => onToggle?.(false);
  }, [expanded, onToggle]);
  const pieces = useMemo(
    () => parseRichText(text.replace(GAPS, '\n\n').trimEnd(), { links, mentions, topics }),
    [text, links, mentions, topics],
  );
  const label = expanded ? t('collapse') : (props.expandLabel ?? t('expand'));
  const turn = (toggle: HTMLElement) => {
    if (props.onExpand) return props.onExpand();
    holdText(toggle.parentElement!, expanded);
    setExpanded(!expanded);
  };
  return (
    <span
      // Another text is measured anew.
      key={text}
      ref={watchLength}
      className={`${styles.text} ${className}`}
      data-toggle={toggle}
      data-expanded={expanded}
      style={{ '--lines': maxLines } as CSSProperties}
    >
      <span className={styles.room} data-label={toggle === 'arrow' ? '\u3000' : label} />
      {before}
      <Pieces pieces={pieces} />
      {/* A space in place of a margin: where the words begin a line, they stand at its edge. */}
      {toggle === 'words' && ' '}
      {!(expanded && toggle === 'once') && (
        <button
          type="button"
          className={styles.toggle}
          aria-label={label}
          aria-expanded={expanded}
          onClick={(event) => {
            // The card around the text has a tap of its own.
            event.stopPropagation();
            turn(event.currentTarget);
          }}
        >
          {toggle === 'arrow' ? (
            <Icon name={`assets/images/icon_expand_${expanded ? 'up' : 'down'}_14.svg`} width={14} />
          ) : (
            label
          )}
        </button>
      )}
    </span>
  );
});
