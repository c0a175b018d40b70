import { observer } from 'mobx-react-lite';
import { useRef } from 'react';
import type { GetHomepageReply } from '@/api/schema/gen/user/v1/user_pb';
import { staffIds } from '@/app/addresses';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { useServices } from '@/app/services';
import { t } from '@/app/texts/texts';
import { copyText } from '@/device/clipboard';
import { regionName } from '@/regions/regionName';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { showToast } from '@/ui_kit/feedback/overlay';
import { AppImage } from '@/ui_kit/images/AppImage';
import { preloadPictures } from '@/ui_kit/images/assets';
import { DEFAULT_AVATAR } from '@/ui_kit/images/avatarSource';
import { Icon } from '@/ui_kit/images/Icon';
import { UserAvatar } from '@/ui_kit/images/UserAvatar';
import { CopyPopup } from '@/ui_kit/text/CopyPopup';
import { formatCount } from '@/ui_kit/text/formatCount';
import { VipBadge } from '@/ui_kit/users/VipBadge';
import { openAlbum } from '../album/openAlbum';
import { factsLine } from './factsLine';
import styles from './UserHead.module.css';
import type { UserHomeController } from './UserHomeController';

preloadPictures(DEFAULT_AVATAR);

interface HeadProps {
  home: UserHomeController;
}

/** The setting is unknown until the profile has loaded. Until then, saving isn't allowed. */
const canSavePictures = (homepage: GetHomepageReply | undefined) =>
  homepage?.preventSaveAvatarAlbum === false;

/** The top of a user's page, over the cover picture: avatar, name, numbers, buttons and the private album. */
export const UserHead = observer(function UserHead({ home }: HeadProps) {
  const { person, homepage, isOwn } = home;
  const { reply: follows } = home.followCounts;
  const { userId, avatar, vipLevel } = person;
  return (
    <>
      <div className={styles.who} data-handles-taps>
        <Pressable
          className={styles.face}
          press="none"
          label={t('avatar')}
          onClick={({ currentTarget }) => {
            if (!avatar) return;
            void openAlbum({
              pictures: [avatar],
              fullSizeUrl: home.fullSizeAvatar,
              userId,
              canSave: canSavePictures(homepage),
              thumbnailOf: () => currentTarget,
            });
          }}
        >
          <UserAvatar
            avatar={person.avatar}
            size={70}
            verifiedBadgeHeight={person.isVerified ? 15 : undefined}
          />
        </Pressable>
        <div className={styles.column}>
          <h1 className={styles.name}>
            {isOwn ? (
              <bdi className={styles.words}>{person.nickname}</bdi>
            ) : (
              <CopyPopup text={person.nickname}>
                <bdi className={styles.words}>{person.nickname}</bdi>
              </CopyPopup>
            )}
            <VipBadge height={15} level={vipLevel} />
          </h1>
          {homepage && !home.isUnavailable && <p className={styles.facts}>{factsLine(homepage)}</p>}
          {!isOwn && !home.isUnavailable && <Whereabouts home={home} />}
        </div>
      </div>
      {!home.isUnavailable && (
        <div className={styles.figures} data-handles-taps>
          {homepage && <Figure count={homepage.likedCount} label={t('likesReceived')} />}
          {follows && <Figure count={follows.followerCount} label={t('fans')} />}
          <Buttons home={home} />
        </div>
      )}
      {!home.isUnavailable && !person.isBlocked && !person.isBlocking && <AlbumStrip home={home} />}
    </>
  );
});

const Whereabouts = observer(function Whereabouts({ home }: HeadProps) {
  const { distance, person, homepage } = home;
  const { currentUser } = useServices();
  return (
    <p className={styles.whereabouts}>
      {staffIds.includes(currentUser.userId) && (
        <Pressable onClick={() => void copyId(person.userId)}>
          <span>ID: {person.userId}</span>
        </Pressable>
      )}
      {distance && <span>{distance}</span>}
      {!person.hiddenOnline && person.onlineTime && <span>{person.onlineTime}</span>}
      {homepage?.ipRegion && <small>IP {regionName(homepage.ipRegion)}</small>}
    </p>
  );
});

async function copyId(userId: number): Promise<void> {
  await copyText(`${userId}`);
  showToast(`${userId}`);
}

const Figure = ({ count, label }: { count: number; label: string }) => (
  <p className={styles.figure}>
    <b>{formatCount(count)}</b>
    {label}
  </p>
);

const Buttons = observer(function Buttons({ home }: HeadProps) {
  const { person, isOwn } = home;
  if (isOwn) {
    return (
      <Pressable className={styles.button} onClick={() => openNamedRoute('/me_edit_profile')}>
        {t('editProfile')}
      </Pressable>
    );
  }
  // The profile hasn't loaded, or one of the two has blocked the other.
  if (!person.nickname || person.isBlocked || person.isBlocking) return null;
  return (
    <>
      <Pressable
        className={styles.button}
        data-done={person.isFollowing}
        data-testid="follow"
        onClick={home.toggleFollow}
      >
        {t(person.isFollowing ? (person.isFollower ? 'mutualFollow' : 'following') : 'follow')}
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

const AlbumStrip = observer(function AlbumStrip({ home }: HeadProps) {
  const strip = useRef<HTMLDivElement>(null);
  const { userId, homepage, album } = home;
  const { photos: pictures, isOpen, isPublic } = album;
  if (pictures.length === 0) return null;
  const show = (start: number) =>
    openAlbum({
      pictures,
      start,
      userId,
      isPublic,
      canSave: canSavePictures(homepage),
      thumbnailOf: (index) => strip.current?.children[index],
      isAccessLost: () => !album.isOpen,
    });
  const lock = `assets/images/album_${isPublic ? 'un' : ''}lock_16.svg`;
  return (
    <div ref={strip} className={styles.album} data-handles-taps data-testid="album">
      {pictures.map((photo, index) => (
        <Pressable
          key={photo || index}
          disabled={!photo}
          className={styles.photo}
          data-locked={!isOpen}
          label={t('privateAlbum')}
          onClick={() => (isOpen ? show(index) : album.request())}
        >
          {photo ? <AppImage source="network" path={photo} fit="cover" /> : <span />}
          <Icon className={styles.lock} name={lock} width={14} />
        </Pressable>
      ))}
    </div>
  );
});
