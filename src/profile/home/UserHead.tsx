/*
 * Renders the identity part of a user's page from one controller, which it hands to small observer
 * components. Each of them reads the fields it needs, so a change to the follow state, for
 * example, needn't render the avatar again. What appears depends on whether the page is the user's
 * own, whether the account is unavailable and whether either side has blocked the other. Details
 * and follow counts may still be absent, and their parts are then left out.
 */
import { observer } from 'mobx-react-lite';
import { staffIds } from '@/app/addresses';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { useServices } from '@/app/services';
import { t } from '@/app/texts/texts';
import type { Person } from '@/people/Person';
import { regionName } from '@/regions/regionName';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { preloadPictures } from '@/ui_kit/images/assets';
import { DEFAULT_AVATAR } from '@/ui_kit/images/avatarSource';
import { UserAvatar } from '@/ui_kit/images/UserAvatar';
import { CopyPopup } from '@/ui_kit/text/CopyPopup';
import { copyWithToast } from '@/ui_kit/text/copyWithToast';
import { formatCount } from '@/ui_kit/text/formatCount';
import { VipBadge } from '@/ui_kit/users/VipBadge';
import { openProfilePictures } from '../album/openProfilePictures';
import { factsLine } from './factsLine';
import { PrivateAlbumStrip } from './PrivateAlbumStrip';
import styles from './UserHead.module.css';
import type { UserHomeController } from './UserHomeController';

// Runs once, when the module is first imported, so the request doesn't wait for a head to render.
preloadPictures(DEFAULT_AVATAR);

interface HeadProps {
  home: UserHomeController;
}

/** The top of a user's page, over the cover picture: avatar, name, numbers, buttons and the private album. */
export const UserHead = observer(function UserHead({ home }: HeadProps) {
  // An unavailable account keeps its avatar and name, but loses the facts, status, figures,
  // buttons and album. A block in either direction hides the album and the buttons, while the
  // figures stay.
  const { details, person, isOwn, isUnavailable } = home.profile;
  return (
    <>
      <div className={styles.who} data-handles-taps>
        <AvatarButton home={home} />
        <div className={styles.column}>
          <Name home={home} />
          {details && !isUnavailable && <p className={styles.facts}>{factsLine(details)}</p>}
          {!isOwn && !isUnavailable && <DistanceAndStatus home={home} />}
        </div>
      </div>
      {!isUnavailable && (
        <>
          <div className={styles.figures} data-handles-taps>
            <Figures home={home} />
            <Buttons home={home} />
          </div>
          {!isBlockedEitherWay(person) && <PrivateAlbumStrip profile={home.profile} album={home.album} />}
        </>
      )}
    </>
  );
});

const isBlockedEitherWay = ({ isBlocked, isBlocking }: Person) => isBlocked || isBlocking;

const AvatarButton = observer(function AvatarButton({ home }: HeadProps) {
  const { profile } = home;
  const { userId, avatar, isVerified } = profile.person;
  const openAvatar = (thumbnail: Element) => {
    // Without a picture of their own, the user has nothing to enlarge, so a tap on the avatar does
    // nothing.
    if (!avatar) return;
    void openProfilePictures({
      pictures: [avatar],
      fullSizeUrl: profile.fullSizeAvatar,
      userId,
      canSave: profile.canSavePictures,
      // There is a single picture, so the index is ignored and the tapped element itself serves as
      // the thumbnail.
      thumbnailOf: () => thumbnail,
    });
  };
  return (
    <Pressable
      className={styles.face}
      press="none"
      label={t('avatar')}
      onClick={({ currentTarget }) => openAvatar(currentTarget)}
    >
      <UserAvatar avatar={avatar} size={70} verifiedBadgeHeight={isVerified ? 15 : undefined} />
    </Pressable>
  );
});

/**
 * `bdi` isolates the text direction of the nickname, so a right-to-left name doesn't reorder the
 * badge next to it. Names of other users can be copied.
 */
const Name = observer(function Name({ home }: HeadProps) {
  const { person, isOwn } = home.profile;
  const { nickname, vipLevel } = person;
  const name = <bdi className={styles.words}>{nickname}</bdi>;
  return (
    <h1 className={styles.name}>
      {isOwn ? name : <CopyPopup text={nickname}>{name}</CopyPopup>}
      <VipBadge height={15} level={vipLevel} />
    </h1>
  );
});

const DistanceAndStatus = observer(function DistanceAndStatus({ home }: HeadProps) {
  // The distance comes from the profile, not from the person: the profile may keep the distance
  // that the previous page showed, while the person holds the one from the server.
  const { distance, person, details } = home.profile;
  // The ID is shown depending on who is looking, not on whose page it is.
  const { currentUser } = useServices();
  return (
    <p className={styles.whereabouts}>
      {staffIds.includes(currentUser.userId) && (
        <Pressable onClick={() => void copyWithToast(`${person.userId}`)}>
          <span>ID: {person.userId}</span>
        </Pressable>
      )}
      {distance && <span>{distance}</span>}
      {!person.hiddenOnline && person.onlineTime && <span>{person.onlineTime}</span>}
      {details?.ipRegion && <small>IP {regionName(details.ipRegion)}</small>}
    </p>
  );
});

const Figures = observer(function Figures({ home }: HeadProps) {
  const { details } = home.profile;
  // The two figures come from separate replies, so either can appear before the other. A count of
  // 0 is still shown, because the checks are on the replies and not on the numbers.
  const { reply: follows } = home.followCounts;
  return (
    <>
      {details && <Figure count={details.likedCount} label={t('likesReceived')} />}
      {follows && <Figure count={follows.followerCount} label={t('fans')} />}
    </>
  );
});

const Figure = ({ count, label }: { count: number; label: string }) => (
  <p className={styles.figure}>
    <b>{formatCount(count)}</b>
    {label}
  </p>
);

const Buttons = observer(function Buttons({ home }: HeadProps) {
  const { person, isOwn } = home.profile;
  if (isOwn) {
    return (
      <Pressable className={styles.button} onClick={() => openNamedRoute('/me_edit_profile')}>
        {t('editProfile')}
      </Pressable>
    );
  }
  // An empty nickname means that the person's data hasn't arrived. Until then the follow state is
  // unknown, and a button could offer the wrong action.
  const isLoaded = person.nickname !== '';
  if (!isLoaded || isBlockedEitherWay(person)) return null;
  // Used just when the visitor follows this person: if the person follows back, the label is the
  // mutual one. The chat button stays disabled until there is an `imUid` to open the conversation
  // with.
  const following = person.isFollower ? 'mutualFollow' : 'following';
  return (
    <>
      <Pressable
        className={styles.button}
        data-done={person.isFollowing}
        data-testid="follow"
        onClick={home.toggleFollow}
      >
        {t(person.isFollowing ? following : 'follow')}
      </Pressable>
      <Pressable
        className={styles.chat}
        disabled={!person.imUid}
        onClick={() => openNamedRoute('/convo_convo_person', { channelID: person.imUid })}
      >
        {t('chatWithHim')}
      </Pressable>
    </>
  );
});
