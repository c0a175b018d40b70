/*
 * Renders the profile editor: a title bar with the completion percentage and a save button, above
 * blocks of rows that show a value and open an editor for it. The page keeps no profile data
 * itself. A `ProfileEditController` created with the page supplies the profile and collects the
 * edits, and the components are observers, so they render again when it changes. The rows for
 * text, numbers and choices come from the lists in `fields.ts`, whose results go to
 * `editor.change`. The avatar, background and album rows are written out here, because they ask
 * the controller for permission before they open anything.
 */
import { observer } from 'mobx-react-lite';
import { useEffect } from 'react';
import { fetchFaceModels } from '@/account/face/findFace';
import type { GetInfoReply } from '@/api/schema/gen/user/v1/user_pb';
import { isUnderReview } from '@/app/addresses';
import { openScreen } from '@/app/navigation/openScreen';
import { useClose, useLeaveHandler, usePageController } from '@/app/navigation/useLayer';
import { useServices } from '@/app/services';
import { t } from '@/app/texts/texts';
import { pickAvatarPhoto } from '@/media/avatar';
import { useSwitches } from '@/settings/switches/AccountSwitches';
import { AppButton } from '@/ui_kit/buttons/AppButton';
import { NavBackButton } from '@/ui_kit/buttons/NavBackButton';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage } from '@/ui_kit/images/AppImage';
import { Icon } from '@/ui_kit/images/Icon';
import { Page } from '@/ui_kit/layout/Page';
import { FailedPlaceholder } from '@/ui_kit/placeholders/EmptyPlaceholder';
import { SkeletonBox } from '@/ui_kit/placeholders/SkeletonBox';
import { useOwnAlbum } from '../album/OwnAlbum';
import { basicFields, type Field, personalFields, preferenceFields } from './fields';
import { ProfileEditController } from './ProfileEditController';
import styles from './ProfileEditPage.module.css';
import { allCountries } from './pickers/regions';

export default observer(function ProfileEditPage() {
  const close = useClose();
  // The controller receives `close`, so that it can close the page from its own methods.
  const editor = usePageController((services) => new ProfileEditController(services, close));
  const { profile, hasChanges, completion } = editor;
  // Without changes, the handler is undefined, so `confirmLeave` takes part in leaving only while
  // there is something to lose.
  useLeaveHandler(hasChanges ? editor.confirmLeave : undefined);
  useEffect(() => {
    // This only warms up the list that the residence and hometown rows need. A failure can be
    // ignored, because `pickRegion` calls `allCountries` again when such a row is opened. Without
    // the `catch`, it would surface as an unhandled rejection.
    const preloadCountries = () => void allCountries().catch(() => {});
    // Waits for an idle moment, so that the preload doesn't compete with the first rendering of
    // the page.
    requestIdleCallback(preloadCountries);
  }, []);
  return (
    <Page
      start={
        <>
          <NavBackButton />
          <h1 className={styles.title}>
            {t('editProfile')}
            <small>{profile ? t('profileCompleted', { x: completion }) : ' '}</small>
          </h1>
        </>
      }
      hasDivider={false}
      end={
        <AppButton
          className={styles.save}
          width={54}
          height={28}
          radius={14}
          labelSize={11.5}
          onClick={editor.save}
        >
          <span data-pale={!hasChanges}>{t('save')}</span>
        </AppButton>
      }
      testId="edit_profile"
    >
      <div className={styles.completion}>
        <i style={{ width: `${completion}%` }} />
      </div>
      <Content editor={editor} />
    </Page>
  );
});

interface EditorProps {
  editor: ProfileEditController;
}

const Content = observer(function Content({ editor }: EditorProps) {
  const { profile } = editor;
  // The profile is tested before `hasFailed`, so a profile that is already there stays on the
  // screen even if the flag is set. The skeleton is left for the case where there is neither a
  // profile nor a failure.
  if (profile) return <Fields editor={editor} profile={profile} />;
  return editor.hasFailed ? <FailedPlaceholder onRetry={editor.load} /> : <FieldsSkeleton />;
});

const FieldsSkeleton = () => (
  <>
    <section className={styles.block} aria-busy>
      <div className={styles.waiting}>
        <SkeletonBox width={64} height={18} radius={4} />
        <SkeletonBox width={100} height={100} radius={100} />
      </div>
    </section>
    <section className={styles.block} aria-busy>
      {Array.from({ length: 10 }, (_, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the rows are identical
        <div key={index} className={styles.waiting}>
          <SkeletonBox width={64} height={18} radius={4} />
          <SkeletonBox width={90} height={18} radius={4} />
        </div>
      ))}
    </section>
  </>
);

interface FieldsProps extends EditorProps {
  /**
   * Passed separately from the editor, whose `profile` can still be missing. `Content` has ruled
   * that out, so the rows don't have to check again.
   */
  profile: GetInfoReply;
}

const Fields = observer(function Fields({ editor, profile }: FieldsProps) {
  return (
    <>
      <section className={styles.block}>
        <AvatarRow editor={editor} profile={profile} />
      </section>
      <section className={styles.block}>
        <BackgroundRow editor={editor} profile={profile} />
        <AlbumRow editor={editor} />
      </section>
      <FieldBlock title={t('basicInfo')} fields={basicFields} editor={editor} profile={profile} />
      <FieldBlock title={t('personalInfo')} fields={personalFields} editor={editor} profile={profile} />
      <FieldBlock
        title={t('datingPreferences')}
        fields={preferenceFields}
        editor={editor}
        profile={profile}
      />
    </>
  );
});

const FieldBlock = observer(function FieldBlock(props: FieldsProps & { title: string; fields: Field[] }) {
  const { title, fields, editor, profile } = props;
  // A field only returns its changes, and this is where they reach the controller. Undefined means
  // that there is nothing to apply: the user canceled, or the field has reported its changes
  // itself, as the languages field does.
  const edit = async (field: Field) => {
    const changes = await field.edit(profile, editor);
    if (changes) editor.change(changes);
  };
  return (
    <section className={styles.block}>
      <h2>{title}</h2>
      {fields.map((field) => {
        const { label, value } = field;
        // The name is also the React key, so two fields of one block must not have the same label.
        // `bodyType` can occur twice in the editor because the two fields are in different blocks.
        const name = typeof label === 'string' ? t(label) : label.text;
        return <FieldRow key={name} name={name} value={value(profile)} onClick={() => edit(field)} />;
      })}
    </section>
  );
});

interface FieldRowProps {
  name: string;
  value?: React.ReactNode;
  /**
   * Only adds the membership mark next to the name. It doesn't stop the tap, so any restriction
   * has to be enforced in `onClick` or behind it.
   */
  isForMembers?: boolean;
  onClick: () => void;
}

/**
 * This component isn't an observer. Callers have to read observable values in their own rendering
 * and pass the results as props, or the row won't follow later changes.
 */
const FieldRow = ({ name, value, isForMembers, onClick }: FieldRowProps) => (
  <Pressable className={styles.row} press="row" onClick={onClick}>
    <b>
      {name}
      {isForMembers && (
        <AppImage source="asset" path="assets/images/icon_mark_vip.svg" width={20} height={13} />
      )}
    </b>
    <span className={styles.value}>{value}</span>
    <Icon name="assets/images/button_right_9.svg" width={9} color="var(--placeholder)" />
  </Pressable>
);

const AvatarRow = observer(function AvatarRow({ editor, profile }: FieldsProps) {
  const services = useServices();
  const { avatar } = profile;
  const change = async () => {
    // The check comes first, so that a user who may not change the avatar doesn't choose a photo
    // in vain.
    if (!(await editor.checkAvatarChangeAllowed())) return;
    // Deliberately not awaited: the models load while the user is choosing a photo, and the picker
    // opens without delay.
    void fetchFaceModels();
    const photo = await pickAvatarPhoto(services);
    // Without a photo, for example after canceling, the current avatar stays.
    if (photo) editor.setAvatar(photo);
  };
  // `source` and `path` have to switch together: an avatar is loaded from the network, while an
  // empty one is replaced by a bundled picture.
  const picture = (
    <span className={styles.avatar} data-waits={isUnderReview(avatar)}>
      <AppImage
        source={avatar ? 'network' : 'asset'}
        path={avatar || 'assets/source/avatar_user.webp'}
        width={100}
        fit="cover"
      />
    </span>
  );
  return <FieldRow name={t('avatar')} value={picture} onClick={change} />;
});

const BackgroundRow = observer(function BackgroundRow({ editor, profile }: FieldsProps) {
  const open = async () => {
    // The background page gets the same editor instance, so its edits join the other unsaved
    // changes instead of forming a separate set.
    if (await editor.checkEditAllowed()) await openScreen(() => import('./BackgroundEditPage'), { editor });
  };
  // If there is no background image, the empty value itself is passed on and the row shows no
  // text.
  const value = profile.backgroundImage && t('uploaded');
  return <FieldRow name={t('profileBackground')} value={value} isForMembers onClick={open} />;
});

const AlbumRow = observer(function AlbumRow({ editor }: EditorProps) {
  const album = useOwnAlbum();
  // Can be undefined as long as the setting isn't known, which `albumState` handles as a third
  // case.
  const isPublic = useSwitches().isOn('openPrivateAlbum');
  const open = async () => {
    if (await editor.checkEditAllowed()) await openScreen(() => import('../album/AlbumSettingsPage'), {});
  };
  return <FieldRow name={t('privateAlbum')} value={albumState(album.isSaving, isPublic)} onClick={open} />;
});

function albumState(isSaving: boolean, isPublic: boolean | undefined): string {
  // Saving takes precedence over the setting, so the row shows the progress even while the setting
  // is unknown.
  if (isSaving) return t('saving');
  // Until the setting is known, show nothing. Otherwise, a public album could be shown as private.
  if (isPublic === undefined) return '';
  return t(isPublic ? 'albumIsPublic' : 'albumIsPrivate');
}
