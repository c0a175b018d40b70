import { observer } from 'mobx-react-lite';
import type { ComponentType } from 'react';
import { FeedPost } from '@/api/client/feed';
import { PostReplyPerm, PostVisible } from '@/api/schema/gen/feed/v1/feed_pb';
import { usePageController } from '@/app/navigation/useLayer';
import { type TextKey, t } from '@/app/texts/texts';
import { ActionRow, ActionSheet } from '@/ui_kit/dialogs/ActionSheet';
import { AppSwitch } from '@/ui_kit/inputs/AppSwitch';
import type { Post } from '../store/Post';
import { postStoreOf } from '../store/postStoreOf';
import { PostSetting, type SettingName } from './PostSetting';
import styles from './settingSheets.module.css';

type Choices<Value> = readonly (readonly [value: Value, label: TextKey])[];

/** Who may see a post. Whoever writes a new one chooses from the same. */
export const visibilities: Choices<PostVisible> = [
  [PostVisible.PUBLIC, 'everyone'],
  [PostVisible.ONLY_FOLLOWERS, 'myFans'],
  [PostVisible.PRIVATE, 'onlyMe'],
];

/** Who may comment on it. */
export const replyPermissions: Choices<PostReplyPerm> = [
  [PostReplyPerm.UNLIMITED, 'everyone'],
  [PostReplyPerm.FOR_FOLLOWING, 'peopleIFollow'],
  [PostReplyPerm.FOR_FOLLOWER, 'myFans'],
  [PostReplyPerm.FOR_SELF, 'onlyMe'],
];

interface SettingSheetProps {
  postId: number;
}

const VisibilitySheet = observer(function VisibilitySheet({ postId }: SettingSheetProps) {
  const setting = usePostSetting(postId, 'visible', FeedPost.modifyVisible);
  return <ChoiceSheet choices={visibilities} setting={setting} />;
});

const ReplyPermissionSheet = observer(function ReplyPermissionSheet({ postId }: SettingSheetProps) {
  const setting = usePostSetting(postId, 'replyPerm', FeedPost.modifyReplyPerm);
  return <ChoiceSheet choices={replyPermissions} setting={setting} />;
});

const PhotoSaveSheet = observer(function PhotoSaveSheet({ postId }: SettingSheetProps) {
  const setting = usePostSetting(postId, 'freeDownload', (id, value) =>
    FeedPost.modifyFreeDownload(value, id),
  );
  return (
    <ActionSheet isSetting>
      <div className={styles.switch}>
        <div>
          {t('noImageSaving')}
          <p className={styles.hint}>{t('noImageSavingHint')}</p>
        </div>
        <AppSwitch
          label={t('noImageSaving')}
          value={!setting.value}
          onChange={(forbidden) => setting.choose(!forbidden)}
        />
      </div>
    </ActionSheet>
  );
});

/** What an author can set about his post. */
export const settingSheets: readonly { title: TextKey; Sheet: ComponentType<SettingSheetProps> }[] = [
  { title: 'visibilitySettings', Sheet: VisibilitySheet },
  { title: 'commentSettings', Sheet: ReplyPermissionSheet },
  { title: 'imageSavingSettings', Sheet: PhotoSaveSheet },
];

function usePostSetting<Name extends SettingName>(
  postId: number,
  name: Name,
  send: (postId: number, value: Post[Name]) => Promise<boolean>,
) {
  return usePageController((services) => new PostSetting(postStoreOf(services), postId, name, send));
}

interface ChoiceSheetProps<Value> {
  choices: Choices<Value>;
  setting: { value: Value; choose: (value: Value) => void };
}

const ChoiceSheet = observer(function ChoiceSheet<Value extends number>(props: ChoiceSheetProps<Value>) {
  const { choices, setting } = props;
  return (
    <ActionSheet isSetting>
      {choices.map(([value, label]) => (
        <ActionRow key={value} checked={value === setting.value} onClick={() => setting.choose(value)}>
          {t(label)}
        </ActionRow>
      ))}
    </ActionSheet>
  );
});
