/*
 * Shows the album's photos as a row of tiles and decides what a tap does: it opens the picture
 * viewer if the visitor may view the album, and otherwise asks for access. The album object
 * supplies both the photos and the permission, and as an observer the strip follows changes to
 * either.
 */
import { observer } from 'mobx-react-lite';
import { useRef } from 'react';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage } from '@/ui_kit/images/AppImage';
import { Icon } from '@/ui_kit/images/Icon';
import { openProfilePictures } from '../album/openProfilePictures';
import type { HomeAlbum } from './HomeAlbum';
import styles from './PrivateAlbumStrip.module.css';
import type { UserProfile } from './UserProfile';

interface PrivateAlbumStripProps {
  profile: UserProfile;
  album: HomeAlbum;
}

/**
 * The photos of the private album on a user's page. Visitors without access see blurred photos, and can tap
 * them to request access.
 */
export const PrivateAlbumStrip = observer(function PrivateAlbumStrip({
  profile,
  album,
}: PrivateAlbumStripProps) {
  const strip = useRef<HTMLDivElement>(null);
  const { photos, canView, isPublic } = album;
  // An album with one empty photo address still has length 1, so it shows a disabled tile with a
  // plain span instead of an image.
  if (photos.length === 0) return null;
  const open = (start: number) =>
    openProfilePictures({
      pictures: photos,
      start,
      userId: profile.userId,
      isPublic,
      canSave: profile.canSavePictures,
      // Each photo has exactly one child in the strip, in the same order, so the viewer's index
      // needs no conversion.
      thumbnailOf: (index) => strip.current?.children[index],
      // Reads the album again at each call. The `canView` from above is fixed at the time of the
      // render and wouldn't show that access was lost while the viewer is open.
      isAccessLost: () => !album.canView,
    });
  const lock = isPublic ? 'album_unlock_16' : 'album_lock_16';
  return (
    <div ref={strip} className={styles.album} data-handles-taps data-testid="album">
      {photos.map((photo, index) => (
        <Pressable
          key={photo || index}
          disabled={!photo}
          className={styles.photo}
          data-locked={!canView}
          label={t('privateAlbum')}
          onClick={() => (canView ? open(index) : album.requestAccess())}
        >
          {photo ? <AppImage source="network" path={photo} fit="cover" /> : <span />}
          <Icon className={styles.lock} name={`assets/images/${lock}.svg`} width={14} />
        </Pressable>
      ))}
    </div>
  );
});
