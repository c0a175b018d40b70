/*
 * Renders the chat bubbles for a private album: the request to see it and the notice that it has
 * been unlocked. The user's own messages are plain text, while received ones are cards with
 * buttons. Answers to a request go through `chat.requests`, and the notice leads to the partner's
 * user page.
 */
import { observer } from 'mobx-react-lite';
import { t } from '@/app/texts/texts';
import type { AlbumApplyContent, AlbumUnlockedContent } from '@/im/contents';
import { AlbumAnswer } from '@/im/contents/AlbumAnswer';
import { AppButton } from '@/ui_kit/buttons/AppButton';
import { openUserPage } from '@/ui_kit/users/openUserPage';
import plate from './Bubble.module.css';
import type { BubbleProps } from './BubbleProps';
import styles from './Card.module.css';

/**
 * The width is missing because it depends on the row: 108 for each of two buttons, 227 for a
 * single one.
 */
const outlined = {
  kind: 'secondary',
  height: 29,
  radius: 15,
  labelSize: 12,
  borderColor: 'var(--faint)',
} as const;
const primary = { ...outlined, borderColor: 'var(--primary)', labelColor: 'var(--primary)' } as const;

/** A request for access to the receiver's private album. The receiver can grant or ignore the request. */
export const AlbumRequestBubble = observer(function AlbumRequestBubble(
  props: BubbleProps<AlbumApplyContent>,
) {
  const { chat, message, content, isMine } = props;
  if (isMine) return <p className={plate.plate}>{t('wantsToSeeAlbum')}</p>;
  // An agreement that `chat.requests` knows of takes precedence over the status in the message, so
  // the buttons disappear even while the content still says `none`. Ignoring has no such shortcut
  // and shows only through the content's status.
  const status = chat.requests.hasAgreedToAlbumRequest(message) ? AlbumAnswer.agreed : content.status;
  return (
    <div className={`${styles.card} ${styles.request}`}>
      <p>{t('wantsToSeeAlbum')}</p>
      {status === AlbumAnswer.none ? (
        <div className={styles.answers}>
          <AppButton {...primary} width={108} onClick={() => void chat.requests.agreeToAlbumRequest(message)}>
            {t('agree')}
          </AppButton>
          <AppButton {...outlined} width={108} onClick={() => void chat.requests.ignoreAlbumRequest(message)}>
            {t('ignore')}
          </AppButton>
        </div>
      ) : (
        <div className={styles.answered}>{t(status === AlbumAnswer.agreed ? 'agreed' : 'ignored')}</div>
      )}
    </div>
  );
});

export const AlbumUnlockedBubble = observer(function AlbumUnlockedBubble({
  chat,
  isMine,
}: BubbleProps<AlbumUnlockedContent>) {
  if (isMine) return <p className={plate.plate}>{t('albumUnlockedForYou')}</p>;
  const open = async () => {
    const { partner } = chat;
    // The user ID is read only after `identify` has succeeded. Without a partner, or if `identify`
    // yields a falsy result, the tap does nothing.
    if (partner && (await partner.identify())) await openUserPage({ userId: partner.userId });
  };
  return (
    <div className={`${styles.card} ${styles.request}`}>
      <p>{t('albumUnlockedForYou')}</p>
      <div className={styles.answers}>
        <AppButton {...outlined} width={227} onClick={() => void open()}>
          {t('viewAlbumNow')}
        </AppButton>
      </div>
    </div>
  );
});
