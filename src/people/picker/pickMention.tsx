import { observer } from 'mobx-react-lite';
import type { UserMeta } from '@/api/schema/gen/sns/v1/sns_pb';
import { useClose, usePageController } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { showRoundedBottomSheet } from '@/ui_kit/dialogs/showRoundedBottomSheet';
import { PersonRow } from '@/ui_kit/users/PersonRow';
import { PeoplePicker } from './PeoplePicker';
import { PeoplePickerController } from './PeoplePickerController';

/** Lets the user choose somebody to mention; nothing when the sheet is dismissed. */
export const pickMention = () => showRoundedBottomSheet<UserMeta>(<MentionPicker />);

const MentionPicker = observer(function MentionPicker() {
  const picker = usePageController(({ cache }) => new PeoplePickerController(cache, 'at_users_nearly'));
  const close = useClose<UserMeta>();
  const pick = (user: UserMeta) => {
    picker.rememberPick(user);
    close(user);
  };
  return (
    <PeoplePicker picker={picker} title={t('mentionSomeone')} testId="mention_picker">
      {(user) => (
        <PersonRow key={user.userId} person={user} size={40} height={60} onClick={() => pick(user)} />
      )}
    </PeoplePicker>
  );
});
