import { observer } from 'mobx-react-lite';
import { type CSSProperties, useMemo, useState } from 'react';
import { t } from '@/app/texts/texts';
import { Icon } from '../images/Icon';
import styles from './ExpandableText.module.css';
import { type Marks, parseRichText } from './parseRichText';
import { drawPieces, TextLink } from './RichText';
import { watchOverflow } from './watchOverflow';

export interface ExpandableTextProps extends Pick<Marks, 'mentions' | 'topics'> {
  text: string;
  /** How many lines show while it is folded. */
  maxLines?: number;
  /** What unfolds it: words, words that leave no way back, or an arrow. */
  toggle?: 'words' | 'once' | 'arrow';
  expandLabel?: string;
  /** In place of unfolding. */
  onExpand?: () => void;
  onToggle?: (expanded: boolean) => void;
  /** Size, line height and colour. */
  className?: string;
}

/** A long text that is folded until somebody wants to read on. A short one shows nothing of this. */
export const ExpandableText = observer(function ExpandableText(props: ExpandableTextProps) {
  const { text, maxLines = 5, toggle = 'words', mentions, topics, className = '' } = props;
  const [expanded, setExpanded] = useState(false);
  const pieces = useMemo(() => parseRichText(text, { mentions, topics }), [text, mentions, topics]);
  const turn = () => {
    if (props.onExpand) return props.onExpand();
    setExpanded(!expanded);
    props.onToggle?.(!expanded);
  };
  const label = expanded ? t('text00141') : (props.expandLabel ?? t('text00140'));
  const control = (
    <span className={styles.toggle} data-arrow={toggle === 'arrow'}>
      {expanded && ' '}
      <TextLink className={styles.label} label={label} onOpen={turn}>
        {toggle === 'arrow' ? (
          <Icon name={`assets/images/icon_expand_${expanded ? 'up' : 'down'}_14.png`} width={14} />
        ) : (
          label
        )}
      </TextLink>
    </span>
  );
  return (
    <span
      // Another text is measured anew.
      key={text}
      ref={watchOverflow}
      className={`${styles.box} ${className}`}
      data-expanded={expanded}
      style={{ '--lines': maxLines } as CSSProperties}
    >
      <span className={styles.text}>
        {!expanded && control}
        {drawPieces(pieces)}
        {expanded && toggle !== 'once' && control}
      </span>
    </span>
  );
});
