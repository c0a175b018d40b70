/*
 * Lets the user pick people from a searchable list and sends them the shared item through the
 * ShareController it is given. A tap on a row and a tap on its button both call sendTo, which asks
 * for confirmation first.
 */
import { observer } from 'mobx-react-lite';
import { usePageController } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import type { Person } from '@/people/Person';
import { PeoplePicker } from '@/people/picker/PeoplePicker';
import { PeoplePickerController } from '@/people/picker/PeoplePickerController';
import { AppButton } from '@/ui_kit/buttons/AppButton';
import { Icon } from '@/ui_kit/images/Icon';
import { PersonRow } from '@/ui_kit/users/PersonRow';
import type { ShareController } from './ShareController';
import styles from './ShareToChatSheet.module.css';

/** A searchable list of people. The user can send the shared item to several of them, one after another. */
export const ShareToChatSheet = observer(function ShareToChatSheet({ share }: { share: ShareController }) {
  // The picker belongs to this sheet, but the record of who got the item is kept in `share`.
  // Someone marked as sent is therefore still marked if the list is closed and opened again with
  // the same controller.
  const picker = usePageController((services) => new PeoplePickerController(services));
  return (
    <PeoplePicker picker={picker} testId="share_to_chat">
      {(user) => (
        <PersonRow
          key={user.userId}
          person={user}
          isSmall
          onClick={() => void share.sendTo(user)}
          testId="person"
          end={<SendButton share={share} user={user} />}
        />
      )}
    </PeoplePicker>
  );
});

/**
 * As an observer of its own, the button can change to the sent mark without the whole list
 * rendering again.
 */
const SendButton = observer(function SendButton({ share, user }: { share: ShareController; user: Person }) {
  // The row can still be tapped after this, but sendTo returns at once for somebody who already
  // has the item.
  if (share.isSentTo(user)) {
    return (
      <span className={styles.sent}>
        <Icon name="assets/images/icon_yes_20.svg" width={12} />
        {t('sent')}
      </span>
    );
  }
  return (
    <AppButton
      kind="secondary"
      width={50}
      height={24}
      radius={12}
      labelSize={10}
      onClick={() => void share.sendTo(user)}
    >
      {t('send')}
    </AppButton>
  );
});
