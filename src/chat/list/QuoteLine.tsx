import { observer } from 'mobx-react-lite';
import { useEffect } from 'react';
import { t } from '@/app/texts/texts';
import type { MessageRecord } from '@/im/client/store/records';
import * as contents from '@/im/contents';
import { localizeContent } from '@/im/service/localizeContent';
import { quotePreview } from '@/im/service/previews';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { Icon } from '@/ui_kit/images/Icon';
import { LinkifiedText, RichText } from '@/ui_kit/richtext/RichText';
import type { ChatModel } from '../model/ChatModel';
import { QuotedMedia, type QuotedMessageProps } from './QuotedMedia';
import styles from './QuoteLine.module.css';

interface QuoteLineProps {
  chat: ChatModel;
  /** The message that replies to the quoted one. */
  message: MessageRecord;
  /** The `messageId` of the quoted message. */
  quotedId: string;
}

/**
 * Shows the quoted message below a reply. A tap scrolls to the quoted message.
 *
 * The text comes from the quoted message itself, because the sender of the reply could have forged the copy
 * in the reply.
 */
export const QuoteLine = observer(function QuoteLine({ chat, message, quotedId }: QuoteLineProps) {
  const quoted = chat.messages.getByMessageId(quotedId) ?? message.quoted;
  useEffect(() => {
    if (!quoted) void chat.quotedMessages.loadFor(message);
  }, [chat, message, quoted]);
  if (!quoted) return null;
  return (
    <div className={styles.quote}>
      {hiddenReason(chat, quoted) ?? <QuotedContent chat={chat} quoted={quoted} />}
      {!quoted.isDeleted && (
        <Pressable
          className={styles.jump}
          press="none"
          label={t('quote')}
          onClick={() => void chat.scrolling.showQuoted(quotedId)}
        />
      )}
    </div>
  );
});

function hiddenReason(chat: ChatModel, quoted: MessageRecord): string | undefined {
  if (quoted.extra.revoke) return t('messageRecalled');
  if (quoted.isDeleted) return t('messageDeleted');
  if (chat.authors.isCollapsed(quoted)) return t('messageYouBlockedHim');
  return undefined;
}

/**
 * The quoted message after its author's name. Messages about private albums and unknown ones have no name.
 */
const QuotedContent = observer(function QuotedContent({ chat, quoted }: QuotedMessageProps) {
  const body = localizeContent(quoted.body);
  const author = (
    <>
      <bdi>{chat.authors.of(quoted).name}</bdi>
      {': '}
    </>
  );
  switch (body.type) {
    case contents.TextContent.type:
      return <LinkifiedText text={body.text} maxLines={2} before={author} />;
    case contents.LocationContent.type:
      return (
        <>
          <RichText text={body.name} maxLines={2} before={author} />
          <span className={styles.tile}>
            <Icon name="assets/images/convo_location_18.svg" width={18} />
          </span>
        </>
      );
    case contents.OperationContent.type:
      return `[${t('unsupportedMessage')}]`;
    case contents.AlbumApplyContent.type:
    case contents.AlbumUnlockedContent.type:
    case contents.UnknownContent.type:
      return quotePreview(body);
    default:
      return (
        <>
          <span className={styles.name}>{author}</span>
          <QuotedMedia chat={chat} quoted={quoted} />
        </>
      );
  }
});
