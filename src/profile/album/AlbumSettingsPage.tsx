/*
 * Draws the page on which the user edits their private album and sees who has access to it. The
 * photos come from the session's `OwnAlbum`, which outlives the page, and the list of people comes
 * from an `AlbumSettingsController`. Tiles and rows keep no copies of this state: they call `add`,
 * `retry`, `remove` or `revoke`, and are drawn again when the observed data changes.
 */
import { observer } from 'mobx-react-lite';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { usePageController } from '@/app/navigation/useLayer';
import { useServices } from '@/app/services';
import { t } from '@/app/texts/texts';
import { pickPhoto } from '@/media/pickPhoto';
import { previewImage } from '@/media/previewImage';
import { usePeople } from '@/people/People';
import { type SwitchRowData, SwitchRows } from '@/settings/switches/SwitchRows';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { showConfirmDialog } from '@/ui_kit/dialogs/showConfirmDialog';
import { AppImage } from '@/ui_kit/images/AppImage';
import { Icon } from '@/ui_kit/images/Icon';
import { Page } from '@/ui_kit/layout/Page';
import { RefreshListView } from '@/ui_kit/lists/RefreshListView';
import { SwipeRow } from '@/ui_kit/lists/SwipeRow';
import { FailedPlaceholder } from '@/ui_kit/placeholders/EmptyPlaceholder';
import { bodyAndRole } from '@/ui_kit/users/bodyFacts';
import { PersonFact, PersonRow } from '@/ui_kit/users/PersonRow';
import { AlbumSettingsController } from './AlbumSettingsController';
import styles from './AlbumSettingsPage.module.css';
import { type AlbumPhoto, type OwnAlbum, useOwnAlbum } from './OwnAlbum';

/**
 * These limits only decide how many free places the grid offers. An album that holds more photos
 * still shows them all.
 */
const MAX_PHOTOS = { member: 12, nonMember: 6 };

const switches: SwitchRowData[] = [
  {
    name: 'openPrivateAlbum',
    title: 'albumOpenToAll',
    note: 'albumOpenToAllHint',
    confirmation: 'albumOpenToAllQuestion',
  },
  { name: 'preventSaveAvatarAlbum', title: 'noAlbumSaving', note: 'noAlbumSavingHint' },
];

/** The settings of the user's own private album: its photos, and who may see them. */
export default observer(function AlbumSettingsPage() {
  // `revoke` works without its controller here because it is an arrow function in a field. An
  // ordinary method would lose `this`.
  const { allowedPeople, revoke } = usePageController((services) => new AlbumSettingsController(services));
  // Until the first page of people has loaded, the photos and switches are shown without a list,
  // and a failure gets its own placeholder below them.
  return (
    <Page title={t('privateAlbum')} scrolls={false} testId="edit_album">
      {/* If the list fails to load, `RefreshListView` would show only an error, and hide the photos. */}
      <RefreshListView list={allowedPeople.loaded ? allowedPeople : undefined} canRefresh={false}>
        <Photos />
        <div className={styles.switches}>
          <SwitchRows rows={switches} />
        </div>
        {allowedPeople.items.map((userId) => (
          <AllowedRow key={userId} userId={userId} onRevoke={(hasLeft) => revoke(userId, hasLeft)} />
        ))}
        {allowedPeople.failed && !allowedPeople.loaded && (
          <FailedPlaceholder onRetry={allowedPeople.refresh} />
        )}
      </RefreshListView>
    </Page>
  );
});

const Photos = observer(function Photos() {
  const album = useOwnAlbum();
  const services = useServices();
  const { isVip } = services.currentUser;
  const maxPhotos = isVip ? MAX_PHOTOS.member : MAX_PHOTOS.nonMember;
  // Without membership, 4 photos leave 6 - 4 = 2 free places, and 12 photos give -6, which becomes
  // 0.
  const freePlaces = Math.max(maxPhotos - album.photos.length, 0);
  // Backing out of either step leaves the album unchanged. The path comes from the result of the
  // preview, not from `picked`.
  const add = async () => {
    const picked = await pickPhoto(services);
    const confirmed = picked && (await previewImage({ picture: picked, isOnlyPicked: true }));
    if (confirmed) await album.add(confirmed.picture.path);
  };
  return (
    <section className={styles.photos}>
      <div className={styles.grid} data-testid="album">
        {album.photos.map((photo) => (
          <PhotoTile key={photo.picture} album={album} photo={photo} />
        ))}
        {Array.from({ length: freePlaces }, (_, place) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the free places are identical
          <Pressable key={place} className={styles.add} label={t('chooseFromAlbum')} onClick={add}>
            <Icon name="assets/images/report_image_add_20.svg" width={20} />
          </Pressable>
        ))}
      </div>
      {!isVip && <UpgradeOffer />}
    </section>
  );
});

/**
 * `OwnAlbum` replaces a photo's object when something about it changes. The fields aren't
 * observable, so changing one in place would leave the tile outdated.
 */
const PhotoTile = observer(function PhotoTile({ album, photo }: { album: OwnAlbum; photo: AlbumPhoto }) {
  const { picture, serverPath, hasFailed } = photo;
  const remove = async () => {
    if (await showConfirmDialog({ title: t('deleteQuestion') })) await album.remove(picture);
  };
  // `data-waits` is "true" during the upload and also after a failure. React writes "false" as
  // well, so a style must compare the value, not just test for the attribute.
  return (
    <div className={styles.photo} data-waits={!serverPath}>
      <AppImage source="network" path={picture} fit="cover" alt={t('image')} />
      {hasFailed && (
        <Pressable className={styles.retry} press="none" onClick={() => album.retry(picture)}>
          {t('retry')}
        </Pressable>
      )}
      <Pressable className={styles.remove} label={t('deleteIt')} onClick={remove}>
        <AppImage source="asset" path="assets/images/album_delete_18.svg" width={18} />
      </Pressable>
    </div>
  );
});

const UpgradeOffer = observer(function UpgradeOffer() {
  return (
    <Pressable className={styles.upgrade} press="none" onClick={() => openNamedRoute('/me_vip_pop')}>
      {t('albumMoreSpace')}
      <AppImage source="asset" path="assets/images/icon_mark_vip.svg" width={20} height={13} />
      <b>{t('albumUpgradeNow')}</b>
      <Icon name="assets/images/button_right_9.svg" width={9} color="var(--primary)" />
    </Pressable>
  );
});

/**
 * `revoke` sends its request at once, but awaits `hasLeft` before it takes the person out of the
 * list, so the row exists until then.
 */
interface AllowedRowProps {
  userId: number;
  onRevoke: (hasLeft: Promise<unknown>) => Promise<void>;
}

const AllowedRow = observer(function AllowedRow({ userId, onRevoke }: AllowedRowProps) {
  const person = usePeople().get(userId);
  const { intro, distance, onlineTime, hiddenOnline } = person;
  // Leaves out missing parts without a stray space: "2 km" and "5 min" give "2 km 5 min", but just
  // "2 km" if the online time is hidden.
  const corner = [distance, !hiddenOnline && onlineTime].filter(Boolean).join(' ');
  return (
    <SwipeRow onDelete={onRevoke}>
      <PersonRow person={person} height={78} edge={15} corner={corner} testId="allowed_user">
        <PersonFact>{bodyAndRole(person, ' - ')}</PersonFact>
        {intro && <PersonFact isOwnWords>{intro}</PersonFact>}
      </PersonRow>
    </SwipeRow>
  );
});
