/*
 * Defines a sheet for each post setting that authors can change and lists the sheets with the
 * titles of their menu rows. A sheet gets only a post id, reads the current value from the post
 * store while it renders and sends a choice back through `changeSetting`. No sheet keeps a copy of
 * the value, so it shows what the store holds.
 */
import { observer } from 'mobx-react-lite';
import type { ComponentType } from 'react';
import { type TextKey, t } from '@/app/texts/texts';
import { ActionSheet } from '@/ui_kit/dialogs/ActionSheet';
import { ChoiceSheet } from '@/ui_kit/dialogs/ChoiceSheet';
import { AppSwitch } from '@/ui_kit/inputs/AppSwitch';
import type { Post } from '../store/Post';
import { replyPermissionChoices, visibilityChoices } from '../store/postChoices';
import { usePostStore } from '../store/postStoreOf';
import type { PostSetting } from '../store/postUpdates';
import styles from './settingSheets.module.css';

interface SettingSheetProps {
  postId: number;
}

export type SettingSheet = ComponentType<SettingSheetProps>;

const VisibilitySheet = observer(function VisibilitySheet({ postId }: SettingSheetProps) {
  const setting = usePostSetting(postId, 'visible');
  return <ChoiceSheet choices={visibilityChoices} setting={setting} />;
});

const ReplyPermissionSheet = observer(function ReplyPermissionSheet({ postId }: SettingSheetProps) {
  const setting = usePostSetting(postId, 'replyPerm');
  return <ChoiceSheet choices={replyPermissionChoices} setting={setting} />;
});

/**
 * The field stores a permission but the switch states a ban, so the value is negated in both
 * directions: while `freeDownload` is true the switch is off, and turning it on chooses false.
 */
const PhotoSaveSheet = observer(function PhotoSaveSheet({ postId }: SettingSheetProps) {
  const setting = usePostSetting(postId, 'freeDownload');
  return (
    <ActionSheet appliesImmediately>
      <div className={styles.switch}>
        <div>
          {t('noImageSaving')}
          <p className={styles.hint}>{t('noImageSavingHint')}</p>
        </div>
        <AppSwitch
          label={t('noImageSaving')}
          value={!setting.value}
          onChange={(isForbidden) => setting.choose(!isForbidden)}
        />
      </div>
    </ActionSheet>
  );
});

/** The settings that authors can change on their published posts. */
export const settingSheets: readonly { title: TextKey; Sheet: SettingSheet }[] = [
  { title: 'visibilitySettings', Sheet: VisibilitySheet },
  { title: 'commentSettings', Sheet: ReplyPermissionSheet },
  { title: 'imageSavingSettings', Sheet: PhotoSaveSheet },
];

/**
 * Call this while an observer component renders: MobX then records the read of the field and
 * renders the sheet again when it changes. The post must be in the store, or the read throws.
 */
function usePostSetting<Name extends PostSetting>(postId: number, name: Name) {
  const posts = usePostStore();
  return {
    value: posts.post(postId)![name],
    choose: (value: Post[Name]) => posts.changeSetting(postId, name, value),
  };
}
