import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { usePeople } from '@/people/People';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { UserAvatar } from '@/ui_kit/images/UserAvatar';
import { UserNameText } from '@/ui_kit/users/UserNameText';
import styles from './NoticeRow.module.css';

interface NoticeRowProps {
  userId: number;
  time: string;
  isUnread: boolean;
  /** Called after a tap on the row. A tap on the avatar opens the person's profile instead. */
  onClick: () => void;
  /** What the person has done, and buttons to react to it. */
  children?: ReactNode;
  end?: ReactNode;
  testId: string;
}

export const NoticeRow = observer(function NoticeRow(props: NoticeRowProps) {
  const { userId, time, isUnread, onClick, children, end, testId } = props;
  const { avatar, alias, nickname, isVerified, vipLevel } = usePeople().get(userId);
  const name = alias || nickname;
  return (
    <div className={styles.row} data-unread={isUnread} data-testid={testId}>
      <Pressable className={styles.whole} press="row" label={name} onClick={onClick} />
      <UserAvatar
        avatar={avatar}
        userId={userId}
        size={35}
        verifiedBadgeHeight={isVerified ? 12 : undefined}
        clickable
      />
      <div className={styles.words}>
        <UserNameText
          className={styles.name}
          name={name}
          userId={userId}
          vipLevel={vipLevel}
          badgeHeight={14}
        />
        <time className={styles.time}>{time}</time>
        {children}
      </div>
      {end}
    </div>
  );
});

interface NoticeButtonProps {
  children: string;
  /** `main` is highlighted, `done` is gray. */
  kind?: 'main' | 'done';
  /** Gives the button a fixed width, so that it doesn't change with the label. */
  isWide?: boolean;
  onClick: () => void;
}

export const NoticeButton = ({ children, kind, isWide = false, onClick }: NoticeButtonProps) => (
  <Pressable className={styles.button} isSmall data-kind={kind} data-wide={isWide} onClick={onClick}>
    {children}
  </Pressable>
);
