import { observer } from 'mobx-react-lite';
import { type CSSProperties, type MouseEvent, type ReactNode, useEffect, useMemo, useState } from 'react';
import { t } from '@/app/texts/texts';
import { Icon } from '../images/Icon';
import styles from './ExpandableText.module.css';
import { keepScrollPosition } from './keepScrollPosition';
import { markOverflow } from './markOverflow';
import { type MarkupOptions, parseRichText } from './parseRichText';
import { Pieces } from './RichText';

/** `words` shows "Expand" and "Collapse", `once` shows only "Expand", `arrow` shows an icon. */
type ToggleKind = 'words' | 'once' | 'arrow';

interface ExpandableTextProps extends MarkupOptions {
  text: string;
  /** Shown before the text, on its first line. */
  before?: ReactNode;
  /** The number of lines while the text is collapsed. */
  maxLines?: number;
  toggle?: ToggleKind;
  expandLabel?: string;
  /** Called instead of expanding the text. */
  onExpand?: () => void;
  /** Also called with false when an expanded text is unmounted. */
  onToggle?: (expanded: boolean) => void;
  /** This class can set the CSS variable `--toggle-size` to change the font size of the toggle. */
  className?: string;
}

const MIN_CHARACTERS_PER_LINE = 15;

/**
 * Estimates whether the text may need more than `lines` lines. Use this to render an `ExpandableText` only
 * for long text, because measuring its size slows down scrolling.
 */
export const mayOverflow = (text: string, lines: number): boolean =>
  text.length > lines * MIN_CHARACTERS_PER_LINE || text.split('\n', lines + 1).length > lines;

const MULTIPLE_EMPTY_LINES = /\n([^\S\n]*\n){2,}/g;

/** As wide as a Chinese character, which is about the width of the arrow. */
const WIDE_SPACE = '\u3000';

/** Text that is collapsed until the user expands it. Text that fits has no toggle. */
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
    () => parseRichText(text.replace(MULTIPLE_EMPTY_LINES, '\n\n').trimEnd(), { links, mentions, topics }),
    [text, links, mentions, topics],
  );
  const label = expanded ? t('collapse') : (props.expandLabel ?? t('expand'));
  const hasToggle = !(expanded && toggle === 'once');
  const onToggleClick = (event: MouseEvent<HTMLElement>) => {
    // Stop the tap here, because the card around the text also reacts to taps.
    event.stopPropagation();
    if (props.onExpand) return props.onExpand();
    keepScrollPosition(event.currentTarget.parentElement!, expanded);
    setExpanded(!expanded);
  };
  return (
    <span
      // Remounts when the text changes, so that `markOverflow` measures the new text.
      key={text}
      ref={markOverflow}
      className={`${styles.text} ${className}`}
      data-toggle={toggle}
      data-expanded={expanded}
      style={{ '--lines': maxLines } as CSSProperties}
    >
      {/* Keeps a corner of the last line free for the toggle. */}
      <span className={styles.toggleSpace} data-label={toggle === 'arrow' ? WIDE_SPACE : label} />
      {before}
      <Pieces pieces={pieces} />
      {/* Unlike a margin, a space disappears when the toggle starts a new line. */}
      {toggle === 'words' && ' '}
      {hasToggle && (
        <button
          type="button"
          className={styles.toggle}
          aria-label={label}
          aria-expanded={expanded}
          onClick={onToggleClick}
        >
          {toggle === 'arrow' ? <Arrow isUp={expanded} /> : label}
        </button>
      )}
    </span>
  );
});

const Arrow = ({ isUp }: { isUp: boolean }) => (
  <Icon name={`assets/images/icon_expand_${isUp ? 'up' : 'down'}_14.svg`} width={14} />
);
