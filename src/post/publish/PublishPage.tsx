/*
 * Renders the page for writing a post and forwards what the user does to a PublishController,
 * which owns the draft and the media picker. The components are observers, so they render again
 * when the controller or the draft changes, and they keep no state of their own. Methods such as
 * page.submit are passed without a wrapper, which works because the controller binds its methods
 * automatically.
 */
import { observer } from 'mobx-react-lite';
import type { PageProps } from '@/app/navigation/routeTable';
import { useClose, useLeaveHandler, usePageController } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { usePastedFiles } from '@/media/usePastedFiles';
import { regionName } from '@/regions/regionName';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage } from '@/ui_kit/images/AppImage';
import { Icon } from '@/ui_kit/images/Icon';
import { PlaceLogo } from '@/ui_kit/images/PlaceLogo';
import { Page } from '@/ui_kit/layout/Page';
import { RichInput } from '@/ui_kit/richtext/RichInput';
import { useTypeAnywhere } from '@/ui_kit/richtext/useTypeAnywhere';
import { AlbumStrip } from './AlbumStrip';
import { ChosenPhotos } from './ChosenPhotos';
import { ChosenVideo } from './ChosenVideo';
import { PublishController } from './PublishController';
import styles from './PublishPage.module.css';
import { chooseVisibility, confirmLeave, openPublishSettings, visibilityLabels } from './publishSheets';

/**
 * Used as both the minimum and the maximum, so the text field keeps its height however long the
 * text is.
 */
const LINES = 8;

export default observer(function PublishPage({ clubId: placeId }: PageProps<'/community_publish'>) {
  const close = useClose();
  // The place id given here is just the initial one. If the page is opened again while it is open,
  // onReopen changes the id in the draft.
  const page = usePageController(
    (services, signal) => new PublishController(services, signal, placeId, { close, confirmLeave }),
  );
  const { draft, media } = page;
  // The same method serves the back arrow below, so both ways out ask about an unsent post.
  useLeaveHandler(page.leave);
  useTypeAnywhere(draft.input);
  // Pasted files take the same path as the album button.
  usePastedFiles(media.pickFromAlbum);
  // The title depends on the id of the check-in place, so it appears before the place itself has
  // loaded. Photos are left out for a video post, which shows ChosenVideo instead.
  return (
    <Page
      testId="publish"
      title={draft.checkInPlaceId && t('checkIn')}
      onBack={page.leave}
      end={
        <Pressable className={styles.post} onClick={page.submit}>
          {t('publish')}
          <Icon name="assets/images/post_submit_14.svg" width={14} color="#ffffff" />
        </Pressable>
      }
      bottom={
        <>
          <Toolbar page={page} />
          <AlbumStrip media={media} />
        </>
      }
    >
      <div className={styles.content}>
        <RichInput
          input={draft.input}
          hint={t('postInputHint')}
          minLines={LINES}
          maxLines={LINES}
          className={styles.text}
          testId="publish_text"
        />
        {draft.video && <ChosenVideo video={draft.video} media={media} draft={draft} />}
        {draft.media.length > 0 && !draft.isVideo && <ChosenPhotos media={media} draft={draft} />}
        <Places page={page} />
      </div>
    </Page>
  );
});

/** The place where the user checks in, and the location that the user has chosen for the post. */
const Places = observer(function Places({ page }: { page: PublishController }) {
  // These two are independent and may both be visible: checkInPlace follows from how the page was
  // opened, while draft.place was picked with the location tool. Calling setPlace without an
  // argument removes the latter.
  const { checkInPlace, draft } = page;
  return (
    <>
      {checkInPlace && (
        <p className={styles.place}>
          <PlaceLogo url={checkInPlace.logoUrl} size={17} />
          <span>{checkInPlace.name}</span>
        </p>
      )}
      {draft.place && (
        <p className={styles.place}>
          <Icon name="assets/images/new_post_location_17.svg" width={17} color="var(--primary)" />
          <span>{regionName(draft.place.address) || t('hideLocation')}</span>
          <Pressable label={t('deleteIt')} onClick={() => draft.setPlace()}>
            <AppImage source="asset" path="assets/images/convo_reply_clear_14.svg" width={13} />
          </Pressable>
        </p>
      )}
    </>
  );
});

/**
 * The album button wraps pickFromAlbum in an arrow function, so that nothing from the click ends
 * up as its argument. The paste handler passes the method directly.
 */
const Toolbar = observer(function Toolbar({ page }: { page: PublishController }) {
  const { draft, media } = page;
  return (
    <div className={styles.toolbar} data-strip={media.isAlbumStripOpen}>
      <Tool icon="at" label="@" onClick={page.openMentionPicker} />
      <Tool icon="camera" label={t('takePhoto')} onClick={media.capture} />
      <Tool icon="album" label={t('album')} onClick={() => media.pickFromAlbum()} />
      <Tool icon="location" label={t('location')} isSet={!!draft.place} onClick={page.pickPlace} />
      <Tool icon="setting" label={t('advancedSettings')} onClick={() => openPublishSettings(draft)} />
      <Pressable className={styles.visibility} onClick={() => chooseVisibility(draft)}>
        {t(visibilityLabels[draft.settings.visible])}
        <Icon name="assets/images/arrow_right_filter_12.svg" width={12} />
      </Pressable>
    </div>
  );
});

interface ToolProps {
  /**
   * Part of the file name: "at" becomes post_at_29.svg, so a new value needs a matching image.
   */
  icon: 'at' | 'camera' | 'album' | 'location' | 'setting';
  /**
   * Handed to Pressable as its label, since the tool itself draws just an icon.
   */
  label: string;
  /** Highlights the icon. */
  isSet?: boolean;
  onClick: () => void;
}

/**
 * A tool without isSet gets the normal icon color. The location tool sets it while the draft has a
 * place.
 */
const Tool = ({ icon, label, isSet, onClick }: ToolProps) => (
  <Pressable label={label} onClick={onClick}>
    <Icon
      name={`assets/images/post_${icon}_29.svg`}
      width={29}
      color={isSet ? 'var(--primary)' : 'var(--icon)'}
    />
  </Pressable>
);
