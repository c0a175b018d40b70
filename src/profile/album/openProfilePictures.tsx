import { observer } from 'mobx-react-lite';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { useClose } from '@/app/navigation/useLayer';
import { useServices } from '@/app/services';
import { t } from '@/app/texts/texts';
import { watermarkImageAndSave } from '@/media/watermarkImageAndSave';
import { usePeople } from '@/people/People';
import { NavBackButton } from '@/ui_kit/buttons/NavBackButton';
import { ActionRow, ActionSheet } from '@/ui_kit/dialogs/ActionSheet';
import { showRoundedBottomSheet } from '@/ui_kit/dialogs/showRoundedBottomSheet';
import { Icon } from '@/ui_kit/images/Icon';
import { TopBar } from '@/ui_kit/layout/TopBar';
import { ensurePermission } from '@/ui_kit/permissions/ensurePermission';
import { openViewer } from '@/ui_kit/viewer/openViewer';
import type { Viewer, ViewerItem } from '@/ui_kit/viewer/Viewer';
import styles from './openProfilePictures.module.css';

interface ProfilePicture extends ViewerItem {
  /** The owner of the album or avatar. */
  userId: number;
  /** Whether the signed-in user may save the picture. */
  canSave: boolean;
  /** Whether the picture's private album is open to everybody. Undefined for avatars. */
  isPublic?: boolean;
}

interface ProfilePicturesOptions
  extends Pick<ProfilePicture, 'fullSizeUrl' | 'userId' | 'canSave' | 'isPublic'> {
  pictures: readonly string[];
  start?: number;
  /** Returns the picture's thumbnail on the page behind the viewer. The opening animation starts there. */
  thumbnailOf?: (index: number) => Element | null | undefined;
  /** The viewer closes when this observable function returns true. */
  isAccessLost?: () => boolean;
}

/**
 * Shows an avatar or the photos of a private album in full screen. A long press opens a menu to save or
 * report the picture.
 */
export function openProfilePictures(options: ProfilePicturesOptions): Promise<void> {
  const { pictures, start, thumbnailOf, isAccessLost, ...photoOptions } = options;
  const items: ProfilePicture[] = pictures.map((url) => ({ url, ...photoOptions }));
  const onLongPress = (viewer: Viewer<ProfilePicture>) =>
    void showRoundedBottomSheet(<PhotoActions viewer={viewer} />);
  return openViewer({
    items,
    start,
    thumbnailOf,
    isDeleted: isAccessLost,
    controls: AlbumControls,
    closesOnTap: true,
    onLongPress,
  });
}

const AlbumControls = observer(function AlbumControls({ viewer }: { viewer: Viewer<ProfilePicture> }) {
  const { isPublic } = viewer.item;
  return (
    <>
      <div className={styles.top}>
        <TopBar isTransparent start={<NavBackButton color="#ffffff" onClick={viewer.close} />} />
      </div>
      {isPublic !== undefined && (
        <footer className={styles.bottom}>
          <p>
            {t('privateAlbum')}
            <Icon name={`assets/images/album_${isPublic ? 'un' : ''}lock_16.svg`} width={15} />
          </p>
          <small>{t('albumSetInProfile')}</small>
        </footer>
      )}
    </>
  );
});

const PhotoActions = observer(function PhotoActions({ viewer }: { viewer: Viewer<ProfilePicture> }) {
  const photo = viewer.item;
  const services = useServices();
  const close = useClose();
  const { userId, nickname, isSelf, isBlocking } = usePeople().get(photo.userId);
  const save = async () => {
    if (await ensurePermission(services, 'album'))
      await watermarkImageAndSave(services, photo.fullSizeUrl ?? photo.url, nickname);
  };
  const closeThen = (action: () => unknown) => () => {
    close();
    void action();
  };
  const report = async () => {
    const result = await openNamedRoute('/user_user_report', { userId, isBlocked: isBlocking });
    if (result?.isBlocked) void viewer.close();
  };
  return (
    <ActionSheet>
      {(isSelf || photo.canSave) && <ActionRow onClick={closeThen(save)}>{t('saveImage')}</ActionRow>}
      {!isSelf && (
        <ActionRow isDestructive onClick={closeThen(report)}>
          {t('report')}
        </ActionRow>
      )}
    </ActionSheet>
  );
});
