/*
 * Shows a form for one contact id and passes the trimmed text to the `save` function of the
 * caller. The form knows nothing about how the id is stored: it only waits to hear whether saving
 * worked. Cancelling closes it without a call to `save`.
 */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import type { UserContactItemWithIcon } from '@/api/schema/gen/user/v1/user_pb';
import { navigator } from '@/app/navigation/Navigator';
import { useClose } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { AppButton } from '@/ui_kit/buttons/AppButton';
import { AppTextField } from '@/ui_kit/inputs/AppTextField';
import { ContactIcon } from '@/ui_kit/users/ContactIcon';
import styles from './editContact.module.css';

const MAX_LENGTH = 20;

type Save = (value: string) => Promise<boolean>;

/**
 * Lets the user enter their id in another app, such as WeChat. The form stays open if the id can't be saved.
 */
export async function editContact(contact: UserContactItemWithIcon, save: Save): Promise<void> {
  const view = () => <EditBox contact={contact} save={save} />;
  // A contact that already has a value is edited in a dialog, a new one in a sheet. The promise
  // doesn't tell the caller whether anything was saved.
  await navigator.openLayer({ kind: contact.value ? 'dialog' : 'sheet', view });
}

const EditBox = observer(function EditBox(props: { contact: UserContactItemWithIcon; save: Save }) {
  const { contact, save } = props;
  const { name, value, icon } = contact;
  const close = useClose();
  // `value` is only the initial text, so later changes to the contact don't overwrite what the
  // user types.
  const [text, setText] = useState(value);
  // Spaces around the text don't count as a change: "abc " is the same as a saved "abc". Clearing
  // a saved id does count, and submits an empty value.
  const isSame = text.trim() === value;
  const submit = async () => {
    // Unchanged text closes the form without a request. This includes a new contact that was left
    // empty.
    if (isSame || (await save(text.trim()))) close();
  };
  return (
    <section className={styles.box} data-new={value === ''} data-testid="edit_contact">
      <ContactIcon icon={icon} />
      <h2 className={styles.name}>{name}</h2>
      <AppTextField
        className={styles.field}
        value={text}
        onChange={setText}
        hint={t('enterContactId', { x: name })}
        maxLength={MAX_LENGTH}
        action="done"
        content="account"
        onSubmit={() => void submit()}
        autoFocus
      />
      <p className={styles.kind}>{t('contactId', { x: name })}</p>
      <span className={styles.save} data-same={isSame}>
        <AppButton width={149} height={36} radius={10.5} labelSize={14} onClick={() => void submit()}>
          {t(value ? 'update' : 'add')}
        </AppButton>
      </span>
      <AppButton kind="text" labelSize={13} labelColor="var(--muted)" onClick={() => close()}>
        {t('cancel')}
      </AppButton>
    </section>
  );
});
