/*
 * Renders a comment as plain `RichText` if it is surely short, and otherwise as an
 * `ExpandableText`, which has to measure itself.
 */
import { observer } from 'mobx-react-lite';
import { t } from '@/app/texts/texts';
import styles from './CommentRichText.module.css';
import { ExpandableText, mayOverflow } from './ExpandableText';
import type { Mentions } from './parseRichText';
import { RichText } from './RichText';
import { UserLink } from './TextLink';

interface CommentRichTextProps {
  text: string;
  mentions: Mentions;
  recipient?: { userId: number; nickname: string };
  className?: string;
}

const MAX_LINES = 10;

/** The text of a comment. A reply starts with the name of the user it replies to. */
export const CommentRichText = observer(function CommentRichText(props: CommentRichTextProps) {
  const { recipient, ...text } = props;
  // Without a recipient or with an empty nickname, this value renders nothing.
  const before = recipient?.nickname && (
    <bdi>
      {`${t('reply')} `}
      <UserLink userId={recipient.userId} className={styles.recipient}>
        {`${recipient.nickname} `}
      </UserLink>
    </bdi>
  );
  // With 10 lines, text over 150 characters or with 10 or more line breaks becomes expandable. The
  // recipient's name isn't counted.
  if (!mayOverflow(text.text, MAX_LINES)) return <RichText {...text} before={before} />;
  return <ExpandableText {...text} before={before} maxLines={MAX_LINES} />;
});
