/*
 * Shows the bottom sheets for a post that is being written: its visibility, its advanced settings,
 * and the question whether to keep it on leaving. The settings sheets hold no state of their own.
 * They render from `draft.settings` and write each choice straight back through
 * `draft.changeSettings`, so there is no confirm step. The leave question touches no draft and
 * only hands the answer to its caller.
 */
import { observer } from 'mobx-react-lite';
import { PostReplyPerm, PostVisible } from '@/api/schema/gen/feed/v1/feed_pb';
import { useClose } from '@/app/navigation/useLayer';
import { type TextKey, t } from '@/app/texts/texts';
import { replyPermissionChoices, visibilityChoices } from '@/feed/store/postChoices';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { ActionRow, ActionSheet } from '@/ui_kit/dialogs/ActionSheet';
import { ChoiceSheet } from '@/ui_kit/dialogs/ChoiceSheet';
import { showRoundedBottomSheet } from '@/ui_kit/dialogs/showRoundedBottomSheet';
import { Icon } from '@/ui_kit/images/Icon';
import { AppSwitch } from '@/ui_kit/inputs/AppSwitch';
import type { PostDraft } from './PostDraft';
import type { LeaveChoice } from './PublishController';
import styles from './publishSheets.module.css';

/**
 * Holds text keys, not texts, so a label is translated when it is shown. The `Record` type makes
 * the compiler demand a label for each `PostVisible` value.
 */
export const visibilityLabels: Record<PostVisible, TextKey> = {
  [PostVisible.PUBLIC]: 'visibleToAll',
  [PostVisible.ONLY_FOLLOWERS]: 'visibleToFans',
  [PostVisible.PRIVATE]: 'visibleToMe',
};

const replyLabels: Record<PostReplyPerm, TextKey> = {
  [PostReplyPerm.UNLIMITED]: 'commentsFromAll',
  [PostReplyPerm.FOR_FOLLOWING]: 'commentsFromFollowed',
  [PostReplyPerm.FOR_FOLLOWER]: 'commentsFromFans',
  [PostReplyPerm.FOR_SELF]: 'commentsFromMe',
};

export const chooseVisibility = (draft: PostDraft) =>
  showRoundedBottomSheet(<VisibilitySheet draft={draft} />);

export const openPublishSettings = (draft: PostDraft) =>
  showRoundedBottomSheet(<SettingsSheet draft={draft} />);

/**
 * The type argument must match the one that `SaveSheet` gives to `useClose`, since the answer
 * travels from `close` to this call's result. The sheet's own rows answer with `save` or
 * `discard`.
 */
export const confirmLeave = () => showRoundedBottomSheet<LeaveChoice>(<SaveSheet />);

interface SheetProps {
  draft: PostDraft;
}

/** Closes when the user changes the visibility, because the publish page's toolbar shows the new choice. */
const VisibilitySheet = observer(function VisibilitySheet({ draft }: SheetProps) {
  const close = useClose();
  const choose = (visible: PostVisible) => {
    // Tapping the current choice leaves the draft untouched and the sheet open.
    if (visible === draft.settings.visible) return;
    draft.changeSettings({ visible });
    close();
  };
  return <ChoiceSheet choices={visibilityChoices} setting={{ value: draft.settings.visible, choose }} />;
});

/** Stays open after a choice, so that the user sees the new check mark. */
const ReplySheet = observer(function ReplySheet({ draft }: SheetProps) {
  const choose = (replyPerm: PostReplyPerm) => draft.changeSettings({ replyPerm });
  return (
    <ChoiceSheet choices={replyPermissionChoices} setting={{ value: draft.settings.replyPerm, choose }} />
  );
});

/**
 * The second switch is the inverse of its setting: it is on when `freeDownload` is false, and
 * turning it on stores false. The comment row opens `ReplySheet` on top and leaves this sheet open
 * beneath it.
 */
const SettingsSheet = observer(function SettingsSheet({ draft }: SheetProps) {
  // Reading the settings during render lets `observer` track them, so the switches and the reply
  // label can follow a change made in `ReplySheet`.
  const { hiddenInMap, freeDownload, replyPerm } = draft.settings;
  return (
    <ActionSheet appliesImmediately>
      <h2 className={styles.title}>{t('advancedSettings')}</h2>
      <SwitchRow
        title="hidePostFromMap"
        hint="hidePostFromMapHint"
        value={hiddenInMap}
        onChange={(isHidden) => draft.changeSettings({ hiddenInMap: isHidden })}
      />
      <SwitchRow
        title="noImageSaving"
        hint="noImageSavingHint"
        value={!freeDownload}
        onChange={(isForbidden) => draft.changeSettings({ freeDownload: !isForbidden })}
      />
      <Pressable
        press="row"
        className={styles.row}
        onClick={() => showRoundedBottomSheet(<ReplySheet draft={draft} />)}
      >
        <b>{t('commentSettings')}</b>
        <span className={styles.value}>
          {t(replyLabels[replyPerm])}
          <Icon name="assets/images/arrow_right_filter_12.svg" width={12} />
        </span>
      </Pressable>
    </ActionSheet>
  );
});

/**
 * `title` and `hint` are text keys that the row translates itself, so callers must not pass
 * translated text.
 */
interface SwitchRowProps {
  title: TextKey;
  hint: TextKey;
  value: boolean;
  /**
   * Receives the new state of the switch as shown. A caller whose setting means the opposite has
   * to invert both this and `value`.
   */
  onChange: (value: boolean) => void;
}

/**
 * Keeps no state: the switch shows `value`, so it moves only once the caller has stored the change
 * and renders again. The title also serves as the label of the switch.
 */
const SwitchRow = observer(function SwitchRow({ title, hint, value, onChange }: SwitchRowProps) {
  return (
    <div className={styles.row}>
      <div>
        <b>{t(title)}</b>
        <p>{t(hint)}</p>
      </div>
      <AppSwitch label={t(title)} value={value} onChange={onChange} />
    </div>
  );
});

/**
 * Only reports the choice. Saving or discarding the draft is left to whoever called
 * `confirmLeave`.
 */
const SaveSheet = observer(function SaveSheet() {
  const close = useClose<LeaveChoice>();
  return (
    <ActionSheet>
      <h2 className={styles.title}>{t('saveEditsQuestion')}</h2>
      <ActionRow onClick={() => close('save')}>{t('save')}</ActionRow>
      <ActionRow onClick={() => close('discard')}>{t('dontSave')}</ActionRow>
    </ActionSheet>
  );
});
