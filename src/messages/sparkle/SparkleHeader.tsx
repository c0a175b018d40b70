/*
 * Draws the Sparkle strip at the top of the Messages tab: the total number as a button to the full
 * list, the user's own avatar as the start button, and the avatars of the others. The list
 * supplies only ids and highlighting, while names and pictures come from the shared People store.
 * The parts are separate observers, so that a change re-renders only the part that reads it.
 */
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { useServices } from '@/app/services';
import { t, tCount } from '@/app/texts/texts';
import { useCallCountdown } from '@/paid/sparkle/CallCountdown';
import { openSparkleSheet } from '@/paid/sparkle/openSparkleSheet';
import { usePeople } from '@/people/People';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { useAutoRetry } from '@/ui_kit/feedback/useAutoRetry';
import { Icon } from '@/ui_kit/images/Icon';
import { UserAvatar } from '@/ui_kit/images/UserAvatar';
import { openUserPage } from '@/ui_kit/users/openUserPage';
import { useRunningSparkles } from './RunningSparkles';
import styles from './SparkleHeader.module.css';

/** The people with a running Sparkle (a paid promotion), and a button to start one. */
export const SparkleHeader = observer(function SparkleHeader() {
  const { list, count, load } = useRunningSparkles();
  // A failed list bypasses the minimum interval in load(), so a retry really sends a request.
  // Passing load without its object works because the store is created with autoBind.
  useAutoRetry(list.failed, load);
  const { callInfo } = useCallCountdown();
  // The route gets a copy of the items as they are at the time of the tap, so later changes to the
  // observable list don't reach into its arguments.
  const openAll = () =>
    openNamedRoute('/convo_calling', { calledList: [...list.items], callStatus: callInfo });
  return (
    <section className={styles.header} data-testid="call">
      <div className={styles.top}>
        <h2 className={styles.title}>{t('sparkle')}</h2>
        {t('othersSeeYouHere')}
        <Pressable
          className={styles.all}
          label={count > 0 ? undefined : t('sparkle')}
          onClick={() => void openAll()}
        >
          {count > 0 && (
            <span>
              <em className={styles.count}>{count}</em>{' '}
              {tCount(count, 'personToChatWith', 'peopleToChatWith')}
            </span>
          )}
          <Icon name="assets/images/button_right_9.svg" width={9} />
        </Pressable>
      </div>
      <div className={styles.strip}>
        <OwnSparkle />
        <div className={styles.others}>
          {list.items.map(({ userId, isHighlighted }) => (
            <OtherSparkle key={userId} userId={userId} isHighlighted={isHighlighted} />
          ))}
        </div>
      </div>
    </section>
  );
});

/** Starts a Sparkle, or shows the remaining time of the running one. */
const OwnSparkle = observer(function OwnSparkle() {
  const services = useServices();
  const { isRunning } = useCallCountdown();
  const { userId, avatar } = services.currentUser.profile;
  return (
    <Pressable
      className={styles.own}
      onClick={() => void openSparkleSheet(services)}
      data-testid="start_sparkle"
    >
      <Ring>
        <UserAvatar avatar={avatar} userId={userId} size={39} />
        <span className={styles.overlay} data-shown={!isRunning}>
          <Icon name="assets/images/me_call_17.svg" width={19} color="#fff" />
        </span>
      </Ring>
      <StartPill />
    </Pressable>
  );
});

/** Separate from `OwnSparkle`, because the countdown re-renders this component each second. */
const StartPill = observer(function StartPill() {
  // An empty countdown text counts as "not running" here, so the pill falls back to the start
  // label.
  return <span className={styles.pill}>{useCallCountdown().countdownText || t('start')}</span>;
});

interface OtherSparkleProps {
  userId: number;
  isHighlighted: boolean;
}

/** Another user whose Sparkle is running. */
const OtherSparkle = observer(function OtherSparkle({ userId, isHighlighted }: OtherSparkleProps) {
  // The person is looked up by id on each render, so a changed alias or avatar shows up without
  // reloading the list. An empty alias gives way to the nickname.
  const { avatar, alias, nickname, isVerified } = usePeople().get(userId);
  return (
    <Pressable className={styles.other} onClick={() => void openUserPage({ userId })}>
      <Ring isHighlighted={isHighlighted}>
        <UserAvatar
          avatar={avatar}
          userId={userId}
          size={39}
          verifiedBadgeHeight={isVerified ? 11 : undefined}
        />
      </Ring>
      <bdi className={styles.name}>{alias || nickname}</bdi>
    </Pressable>
  );
});

/**
 * React writes data-highlighted as the text "true" or "false" and doesn't drop it for false, so
 * styles have to match the value and not just the presence of the attribute. The user's own ring
 * relies on the default.
 */
const Ring = ({ children, isHighlighted = false }: { children: ReactNode; isHighlighted?: boolean }) => (
  <span className={styles.ring} data-highlighted={isHighlighted}>
    <span className={styles.face}>{children}</span>
  </span>
);
