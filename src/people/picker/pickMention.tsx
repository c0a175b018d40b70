/*
 * Shows the people picker in a bottom sheet and hands the chosen person to the caller. A tap on a
 * row records the person among the recently mentioned people and closes the sheet with that person
 * as its result.
 */
import { observer } from 'mobx-react-lite';
import { useClose, usePageController } from '@/app/navigation/useLayer';
import { useServices } from '@/app/services';
import { sessionScoped } from '@/app/session/sessionScoped';
import { t } from '@/app/texts/texts';
import { showRoundedBottomSheet } from '@/ui_kit/dialogs/showRoundedBottomSheet';
import { PersonRow } from '@/ui_kit/users/PersonRow';
import type { Person } from '../Person';
import { PeoplePicker } from './PeoplePicker';
import { PeoplePickerController } from './PeoplePickerController';
import { RecentPeople } from './RecentPeople';

/** Lets the user pick a person to mention. Resolves to undefined if the user closes the sheet. */
export const pickMention = () => showRoundedBottomSheet<Person>(<MentionPicker />);

/**
 * The sheets of a session share one instance, so a new sheet doesn't depend on the last pick
 * having been saved.
 */
const recentlyMentionedOf = sessionScoped((services) => new RecentPeople(services, 'at_users_nearly'));

const MentionPicker = observer(function MentionPicker() {
  const recentPeople = recentlyMentionedOf(useServices());
  const picker = usePageController((services) => new PeoplePickerController(services, recentPeople));
  const close = useClose<Person>();
  const pick = (user: Person) => {
    // Not awaited, so the sheet closes without waiting for storage.
    void recentPeople.add(user);
    close(user);
  };
  return (
    <PeoplePicker picker={picker} title={t('mentionSomeone')} testId="mention_picker">
      {(user) => <PersonRow key={user.userId} person={user} isSmall onClick={() => pick(user)} />}
    </PeoplePicker>
  );
});
