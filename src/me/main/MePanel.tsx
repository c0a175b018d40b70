/*
 * Draws the part of the Me tab between the head and the posts: figures, bio, menu, membership card
 * and promotion. Everything that depends on the user comes from the controller or from the current
 * user, and the parts appear independently as their data arrives. The bio and the promotion take
 * up no space while they are missing, which is why the controller preloads both.
 */
import { observer } from 'mobx-react-lite';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import type { RouteName } from '@/app/navigation/routeTable';
import { type TextKey, t } from '@/app/texts/texts';
import { AppButton } from '@/ui_kit/buttons/AppButton';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage } from '@/ui_kit/images/AppImage';
import { SkeletonBox } from '@/ui_kit/placeholders/SkeletonBox';
import { ExpandableText } from '@/ui_kit/richtext/ExpandableText';
import { friendsTabs } from '../friends/friendsTabs';
import type { MeController } from './MeController';
import styles from './MePanel.module.css';
import { PartnerBanner } from './PartnerBanner';
import { VipCard } from './VipCard';

/**
 * `icon` is both the React key and a part of the file name, so it has to be unique. A new entry
 * `x` needs the file `me_x_17.svg`, and the name `x_17` in the `pictures` of `MePage` if it is to
 * be preloaded.
 */
const menu = [
  { icon: 'visit', label: 'meVisitors', route: '/me_me_visit' },
  { icon: 'like', label: 'myLikes', route: '/me_me_like' },
  { icon: 'call', label: 'sparkles', route: '/convo_calling' },
  { icon: 'near', label: 'nearbyPeople', route: '/me_me_near' },
] satisfies { icon: string; label: TextKey; route: RouteName }[];

export const MePanel = observer(function MePanel({ me }: { me: MeController }) {
  const { intro } = me.home.profile.person;
  return (
    <section className={styles.panel}>
      <Figures me={me} />
      {intro && (
        <p className={styles.intro}>
          <ExpandableText text={intro} topics />
        </p>
      )}
      <nav className={styles.menu}>
        {menu.map(({ icon, label, route }) => (
          <Pressable key={icon} className={styles.item} onClick={() => void openNamedRoute(route)}>
            <AppImage source="asset" path={`assets/images/me_${icon}_17.svg`} width={17} />
            {t(label)}
          </Pressable>
        ))}
      </nav>
      <VipCard />
      {me.partner && <PartnerBanner partner={me.partner} />}
    </section>
  );
});

/**
 * The likes come with the profile, and the other two figures with a separate query, so either can
 * appear first. The conditions test the replies and not the numbers, so a count of 0 is shown as
 * 0. If the profile fails to load, the skeleton disappears, but the edit button stays.
 */
const Figures = observer(function Figures({ me: { home } }: { me: MeController }) {
  const { details } = home.profile;
  const { reply: follows } = home.followCounts;
  // Loads the counts again after the navigation has resolved, since the user can change whom he
  // follows elsewhere. `friendsTabs` translates the name of the tab into the page index that the
  // route expects.
  const openFriends = async (tab: keyof typeof friendsTabs) => {
    await openNamedRoute('/me_friend_list', { pageIndex: friendsTabs[tab] });
    await home.followCounts.load();
  };
  return (
    <div className={styles.figures}>
      {!details && !home.profile.hasFailed && <FiguresSkeleton />}
      {details && (
        <Figure
          count={details.likedCount}
          label={t('likesReceived')}
          onClick={() => void openNamedRoute('/convo_message_belike')}
        />
      )}
      {follows && (
        <>
          <Figure
            count={follows.followingCount}
            label={t('follow')}
            onClick={() => void openFriends('following')}
          />
          <Figure
            count={follows.followerCount}
            label={t('fans')}
            onClick={() => void openFriends('followers')}
          />
        </>
      )}
      <AppButton
        kind="secondary"
        className={styles.edit}
        width={95}
        height={30}
        radius={18}
        labelSize={12}
        onClick={() => void openNamedRoute('/me_edit_profile')}
      >
        {t('editProfile')}
      </AppButton>
    </div>
  );
});

const Figure = ({ count, label, onClick }: { count: number; label: string; onClick: () => void }) => (
  <Pressable className={styles.figure} press="none" onClick={onClick}>
    <b>{count}</b>
    {label}
  </Pressable>
);

/**
 * The names serve only as React keys. The three boxes stand for the three figures.
 */
const FiguresSkeleton = () =>
  ['likes', 'following', 'followers'].map((figure) => (
    <SkeletonBox key={figure} width={40} height={33} radius={4} />
  ));
