/*
 * Lists new followers, with buttons to chat with them and to follow them back. The notice supplies
 * the ids and the time, while the follow state comes from the shared people store.
 */
import { observer } from 'mobx-react-lite';
import type { NewUserFollow } from '@/api/schema/gen/sns/v1/sns_pb';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { usePageController } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { formatChatTime } from '@/app/timeLabels';
import { usePeople } from '@/people/People';
import { openUserPage } from '@/ui_kit/users/openUserPage';
import styles from './NewFansPage.module.css';
import { NoticePage } from './NoticePage';
import { NoticeButton, NoticeRow } from './NoticeRow';
import { newFans } from './newFans';

export default observer(function NewFansPage() {
  const notices = usePageController(newFans);
  return (
    <NoticePage notices={notices} title="newFans" kind="fan" testId="message_fans">
      {(fan) => <FanRow key={fan.userId} fan={fan} isUnread={notices.isUnread(fan)} />}
    </NoticePage>
  );
});

interface FanRowProps {
  fan: NewUserFollow;
  isUnread: boolean;
}

const FanRow = observer(function FanRow({ fan, isUnread }: FanRowProps) {
  const { userId, imUid, followTime } = fan;
  const people = usePeople();
  // Read from the store and not from the notice, so the button can change once `follow` has
  // updated the person.
  const { isFollowing } = people.get(userId);
  // `followTime` is multiplied by 1000 to turn seconds into milliseconds, so 1,700 becomes
  // 1,700,000. The chat is opened by `imUid`, but the profile and `follow` take `userId`. When the
  // user already follows the fan, `||` stops the click there, so it never unfollows.
  return (
    <NoticeRow
      userId={userId}
      time={formatChatTime(followTime * 1000)}
      isUnread={isUnread}
      onClick={() => void openUserPage({ userId })}
      testId={`fans_${userId}`}
      end={
        <div className={styles.buttons}>
          <NoticeButton onClick={() => void openNamedRoute('/convo_convo_person', { channelID: imUid })}>
            {t('chatWithHim')}
          </NoticeButton>
          <NoticeButton
            kind={isFollowing ? 'done' : 'main'}
            isWide
            onClick={() => isFollowing || void people.follow(userId)}
          >
            {t(isFollowing ? 'following' : 'followBack')}
          </NoticeButton>
        </div>
      }
    />
  );
});
