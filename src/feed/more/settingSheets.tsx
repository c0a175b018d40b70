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
  [PostVisible.PUBLIC, 'text00178'],
  [PostVisible.ONLY_FOLLOWERS, 'text00180'],
  [PostVisible.PRIVATE, 'text00181'],
];

/** Who may comment on it. */
export const replyPermissions: Choices<PostReplyPerm> = [
  [PostReplyPerm.UNLIMITED, 'text00178'],
  [PostReplyPerm.FOR_FOLLOWING, 'text00179'],
  [PostReplyPerm.FOR_FOLLOWER, 'text00180'],
  [PostReplyPerm.FOR_SELF, 'text00181'],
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
    <ActionSheet>
      <div className={styles.switch}>
        <div>
          {t('text00176')}
          <p className={styles.hint}>{t('text00177')}</p>
        </div>
        <AppSwitch
          label={t('text00176')}
          value={!setting.value}
          onChange={(forbidden) => setting.choose(!forbidden)}
        />
      </div>
    </ActionSheet>
  );
});

/** What an author can set about his post. */
export const settingSheets: readonly { title: TextKey; Sheet: ComponentType<SettingSheetProps> }[] = [
  { title: 'text00186', Sheet: VisibilitySheet },
  { title: 'text00187', Sheet: ReplyPermissionSheet },
  { title: 'text00188', Sheet: PhotoSaveSheet },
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
    <ActionSheet>
      {choices.map(([value, label]) => (
        <ActionRow key={value} checked={value === setting.value} onClick={() => setting.choose(value)}>
          {t(label)}
        </ActionRow>
      ))}
    </ActionSheet>
  );
});
