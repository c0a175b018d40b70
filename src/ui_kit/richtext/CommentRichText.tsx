import { observer } from 'mobx-react-lite';
import { t } from '@/app/texts/texts';
import styles from './CommentRichText.module.css';
import { ExpandableText, isLong } from './ExpandableText';
import type { Mentions } from './parseRichText';
import { RichText } from './RichText';
import { UserLink } from './TextLink';

interface CommentRichTextProps {
  text: string;
  mentions: Mentions;
  /** Whom the comment answers. */
  replyTo?: { userId: number; nickname: string };
  className?: string;
}

const MAX_LINES = 10;

/** A comment with the people whom it mentions, and before it the one whom it answers. */
export const CommentRichText = observer(function CommentRichText(props: CommentRichTextProps) {
  const { replyTo, ...text } = props;
  const before = replyTo?.nickname && (
    <bdi>
      {`${t('reply')} `}
      <UserLink userId={replyTo.userId} className={styles.answered}>
        {`${replyTo.nickname} `}
      </UserLink>
    </bdi>
  );
  if (!isLong(text.text, MAX_LINES)) return <RichText {...text} before={before} />;
  return <ExpandableText {...text} before={before} maxLines={MAX_LINES} />;
});
