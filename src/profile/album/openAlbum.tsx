/*
 * Opens one user's pictures in the shared full-screen viewer. `openAlbum` turns each address into
 * a viewer item that also carries the owner and the permissions, and the bars and the long-press
 * sheet read these from `viewer.item`, so they need no other input. The sheet offers saving and
 * reporting, depending on who the signed-in user is.
 */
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
import styles from './openAlbum.module.css';

interface AlbumPhoto extends ViewerItem {
  userId: number;
  /** By default others may save his pictures. */
  maySave: boolean;
  /** For a photo of the private album: whether that is open to everybody. */
  isPublic?: boolean;
}

interface AlbumOptions {
  pictures: readonly string[];
  /** Of one alone that lists show smaller. */
  full?: string;
  start?: number;
  userId: number;
  maySave: boolean;
  isPublic?: boolean;
  /**
   * Gives the element on the page that belongs to the picture at this index, which the viewer uses
   * as its thumbnail.
   */
  placeOf?: (index: number) => Element | null | undefined;
  /** He no longer shows them to the user. */
  isGone?: () => boolean;
}

/** Somebody's face, or his private album, over the whole screen. A tap closes it, holding offers what can be done. */
export function openAlbum({ pictures, start, placeOf, isGone, ...about }: AlbumOptions): Promise<void> {
  // The remaining options are the same for all pictures, so each item gets a copy of them.
  const items: AlbumPhoto[] = pictures.map((url) => ({ url, ...about }));
  const onLongPress = (viewer: Viewer<AlbumPhoto>) =>
    void showRoundedBottomSheet(<PhotoSheet viewer={viewer} />);
  return openViewer({
    items,
    start,
    thumbnailOf: placeOf,
    isDeleted: isGone,
    controls: AlbumBars,
    closesOnTap: true,
    onLongPress,
  });
}

const AlbumBars = observer(function AlbumBars({ viewer }: { viewer: Viewer<AlbumPhoto> }) {
  // Compared with undefined below, because false is meaningful: a locked album also gets the
  // footer, with the closed lock. Without a value, there is no footer.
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

const PhotoSheet = observer(function PhotoSheet({ viewer }: { viewer: Viewer<AlbumPhoto> }) {
  const photo = viewer.item;
  const services = useServices();
  const close = useClose();
  const { userId, nickname, isSelf, isBlocking } = usePeople().get(photo.userId);
  // Without the permission, nothing is saved. The owner's nickname is passed on for the watermark.
  const save = async () => {
    if (await ensurePermission(services, 'album'))
      await watermarkImageAndSave(services, photo.fullSizeUrl ?? photo.url, nickname);
  };
  // Closes the sheet first and doesn't wait for the action, which may take long or open another
  // page.
  const closing = (action: () => unknown) => () => {
    close();
    void action();
  };
  // The report page receives the current block state and may return a changed one. The viewer
  // closes only if the result says that the owner is blocked; without a result, it stays open.
  const complain = async () => {
    const report = await openNamedRoute('/user_user_report', { userId, isBlocked: isBlocking });
    if (report?.isBlocked) void viewer.close();
  };
  return (
    <ActionSheet>
      {(isSelf || photo.maySave) && <ActionRow onClick={closing(save)}>{t('saveImage')}</ActionRow>}
      {!isSelf && (
        <ActionRow isDestructive onClick={closing(complain)}>
          {t('report')}
        </ActionRow>
      )}
    </ActionSheet>
  );
});
