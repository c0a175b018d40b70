import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { t } from '@/app/texts/texts';
import { Pressable } from '../buttons/Pressable';
import { UserAvatar } from '../images/UserAvatar';
import styles from './MessageBanner.module.css';

interface MessageBannerProps {
  name: string;
  avatar: string;
  /** The message as one line of text and stickers. */
  preview: ReactNode;
  /** Whether this is a system message, which has no sender to reply to. */
  isNotice?: boolean;
  onTap: () => void;
}

/** Announces a new message in a conversation that isn't open. */
export const MessageBanner = observer(function MessageBanner(props: MessageBannerProps) {
  const { isNotice = false } = props;
  return (
    <Pressable className={styles.card} onClick={props.onTap}>
      <UserAvatar avatar={props.avatar} size={39} />
      <div className={styles.texts} data-notice={isNotice}>
        <bdi className={styles.name}>{props.name}</bdi>
        <p className={styles.preview}>
          {!isNotice && <span className={styles.prefix}>{t('sentYouMessage')}</span>}
          {props.preview}
        </p>
      </div>
      {!isNotice && <span className={styles.reply}>{t('reply')}</span>}
    </Pressable>
  );
});
