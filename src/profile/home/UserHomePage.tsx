/*
 * Renders a user's page from the state of a `UserHomeController`. The exported component sets up
 * the cover, title bar and menu, while `Content` picks what goes below: a notice for a closed
 * profile, a placeholder, or the facts and media. Both are observers, so they render again when
 * the profile, blocking or album changes in the controller. Data flows down from `home`, and taps
 * go back as calls to it, such as `unblock` and `retry`.
 */
import { observer } from 'mobx-react-lite';
import { type RefObject, useRef } from 'react';
import type { PageProps } from '@/app/navigation/routeTable';
import { usePageController } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { AppButton } from '@/ui_kit/buttons/AppButton';
import { moreAction } from '@/ui_kit/cover/CoverBarButton';
import { CoverPage } from '@/ui_kit/cover/CoverPage';
import { useAutoRetry } from '@/ui_kit/feedback/useAutoRetry';
import { Icon } from '@/ui_kit/images/Icon';
import { UserAvatar } from '@/ui_kit/images/UserAvatar';
import { FailedPlaceholder } from '@/ui_kit/placeholders/EmptyPlaceholder';
import { SkeletonBox } from '@/ui_kit/placeholders/SkeletonBox';
import { shareUser } from '../share/shareUser';
import { BackgroundPanel } from './BackgroundPanel';
import { Cover } from './Cover';
import { PostMediaGrid } from './PostMediaGrid';
import { ProfileFacts } from './ProfileFacts';
import { UserHead } from './UserHead';
import { UserHomeController } from './UserHomeController';
import styles from './UserHomePage.module.css';

/** From the title bar to the last element on the cover, in units of 1/375 of the screen width. */
const HEAD_HEIGHT = { plain: 165, withAlbum: 240 };

export default observer(function UserHomePage(props: PageProps<'/user_user_home'>) {
  const home = usePageController((services) => new UserHomeController(services, props));
  // `CoverPage` fills this ref, and `Content` hands it on to the media grid, so both work with the
  // same element. It is null until the page has mounted.
  const scroller = useRef<HTMLDivElement>(null);
  const { profile, cover } = home;
  const { person, details, isOwn } = profile;
  useAutoRetry(home.hasFailed, home.retry);
  const openMenu = () =>
    void shareUser(profile.userId, { canViewOwnAlbum: details?.allowedAlbumPermission ?? false });
  // The menu button is left out until `details` has loaded. The head is taller as soon as the
  // album has a photo: 240 units instead of 165.
  return (
    <CoverPage
      ref={scroller}
      cover={cover}
      picture={<Cover picture={person.backgroundImage} />}
      panel={<BackgroundPanel onClose={() => cover.setOpen(false)} isOwn={isOwn} />}
      bar={{
        title: <UserAvatar avatar={person.avatar} size={28} />,
        end: details && moreAction(openMenu),
      }}
      head={<UserHead home={home} />}
      headHeight={home.album.photos.length ? HEAD_HEIGHT.withAlbum : HEAD_HEIGHT.plain}
      testId="user_home"
    >
      <Content home={home} scroller={scroller} />
    </CoverPage>
  );
});

interface ContentProps {
  home: UserHomeController;
  scroller: RefObject<HTMLElement | null>;
}

/**
 * The order of the checks matters. An unavailable account comes first, so a deleted user whom the
 * visitor has also blocked gets no unblock button.
 */
const Content = observer(function Content({ home, scroller }: ContentProps) {
  const { profile } = home;
  const { person, details, isUnavailable } = profile;
  if (isUnavailable) return <ClosedProfile title={t('userUnavailable')} />;
  // Unblocking needs no further step here: the controller reacts when `isBlocking` becomes false,
  // and loads the page again.
  if (person.isBlocking) {
    return (
      <ClosedProfile title={t('youBlockedHim')} text={t('youBlockedHimNoPosts')}>
        <AppButton width={104} height={31} radius={16} labelSize={13} onClick={home.unblock}>
          {t('unblock')}
        </AppButton>
      </ClosedProfile>
    );
  }
  // This must come before the use of `details`, because a reply from the server is stored there
  // even if the owner has blocked the visitor.
  if (person.isBlocked) return <ClosedProfile title={t('heBlockedYou')} text={t('heBlockedYouNoPosts')} />;
  // A failed visit replaces the page only if there is nothing to show. With a cached profile, the
  // facts and media stay. A new visit resets `hasFailed`, so the skeleton returns during a retry.
  if (!details) {
    return profile.hasFailed ? <FailedPlaceholder onRetry={home.retry} waitsForTap /> : <Skeleton />;
  }
  return (
    <div className={styles.profile}>
      <ProfileFacts details={details} />
      <PostMediaGrid home={home} scroller={scroller} />
    </div>
  );
});

interface ClosedProps {
  title: string;
  text?: string;
  children?: React.ReactNode;
}

/** Replaces the profile if the account is unavailable, or if its owner or the visitor has blocked the other. */
const ClosedProfile = ({ title, text, children }: ClosedProps) => (
  <div className={styles.closed} data-testid="user_closed">
    <span className={styles.sign}>
      <Icon name="assets/images/share_icon_block_32.svg" width={32} />
    </span>
    <h2>{title}</h2>
    {text && <p>{text}</p>}
    {children}
  </div>
);

const Skeleton = () => (
  <div className={styles.profile} aria-busy>
    <SkeletonBox width={80} height={16} radius={4} />
    <SkeletonBox width={343} height={44} radius={4} />
    <SkeletonBox width={260} height={22} radius={4} />
    <SkeletonBox width={220} height={22} radius={4} />
  </div>
);
