/*
 * Shows the user's contact details in a bottom sheet, from which one can be sent. The sheet owns
 * one `ContactDetails` object and passes it to its rows, so a value saved from a row appears in
 * the same list. Editing leaves the sheet open, while sending closes it with the chosen contact as
 * its result.
 */
import { observer } from 'mobx-react-lite';
import type { UserContactItemWithIcon } from '@/api/schema/gen/user/v1/user_pb';
import { useClose, usePageController } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { AppButton } from '@/ui_kit/buttons/AppButton';
import { SheetHandle } from '@/ui_kit/dialogs/SheetHandle';
import { showRoundedBottomSheet } from '@/ui_kit/dialogs/showRoundedBottomSheet';
import { FailedPlaceholder } from '@/ui_kit/placeholders/EmptyPlaceholder';
import { ContactIcon } from '@/ui_kit/users/ContactIcon';
import { ContactDetails } from './ContactDetails';
import styles from './chooseContact.module.css';
import { editContact } from './editContact';

/** Opens a sheet in which the user can add and edit contact details, and choose which ones to send. */
export const chooseContact = () => showRoundedBottomSheet<UserContactItemWithIcon>(<ContactSheet />);

const ContactSheet = observer(function ContactSheet() {
  // All rows must share this object, because `save` updates the reply that `items` is read from.
  const contacts = usePageController((services) => new ContactDetails(services));
  // `items` is undefined until there is a reply. The failure placeholder needs both a failure and
  // no items, so a failed reload doesn't hide a list that is already shown.
  const { items, query } = contacts;
  return (
    <div data-testid="message_contact">
      <SheetHandle />
      <div className={styles.list}>
        {items?.map((contact) => (
          <ContactRow key={contact.type} contact={contact} contacts={contacts} />
        ))}
        {!items && query.hasFailed && <FailedPlaceholder onRetry={query.load} />}
      </div>
    </div>
  );
});

interface ContactRowProps {
  contact: UserContactItemWithIcon;
  contacts: ContactDetails;
}

const ContactRow = observer(function ContactRow({ contact, contacts }: ContactRowProps) {
  const { type, name, value, icon } = contact;
  // Closes the whole sheet and resolves `chooseContact` with the contact. After an edit, `contact`
  // is the updated copy from the list, so the new value is sent. A contact without a value has no
  // send button.
  const close = useClose<UserContactItemWithIcon>();
  const size = { width: 46, height: 24, radius: 6, labelSize: 11 };
  return (
    <div className={styles.contact} data-testid={`contact_${type}`}>
      <ContactIcon icon={icon} />
      <p className={styles.words}>
        {name}
        {value && <small className={styles.value}>{value}</small>}
      </p>
      <AppButton
        kind="secondary"
        borderColor="var(--outline)"
        onClick={() => void editContact(contact, (text) => contacts.save(contact, text))}
        {...size}
      >
        {t(value ? 'edit' : 'add')}
      </AppButton>
      {value && (
        <AppButton onClick={() => close(contact)} {...size}>
          {t('send')}
        </AppButton>
      )}
    </div>
  );
});
