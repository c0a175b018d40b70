/*
 * Edits the phone number, the WeChat id and a list of other contacts directly in the `PlaceForm`.
 * The inputs hold no state of their own: each keystroke goes to `change` or `changeContact`, and
 * the observed `place` then renders the new value. Rows left blank may stay on screen, because the
 * form filters them out before it compares or sends the place.
 */
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { type TextKey, t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { Icon } from '@/ui_kit/images/Icon';
import { AppTextField } from '@/ui_kit/inputs/AppTextField';
import styles from './ContactFields.module.css';
import type { PlaceForm } from './PlaceForm';

/** The contact details of a place. All of them are optional. */
export const ContactFields = observer(function ContactFields({ form }: { form: PlaceForm }) {
  // `addContact` can be taken off the form and used as a click handler because `PlaceForm` binds
  // its methods with `autoBind`. `hasRoomForContact` turns false at five rows, which hides the add
  // button.
  const { place, change, hasRoomForContact, addContact } = form;
  return (
    <div className={styles.contacts}>
      <Field label="placePhone">
        <AppTextField
          className={styles.field}
          value={place.contactPhone}
          onChange={(contactPhone) => change({ contactPhone })}
          hint={t('placePhoneHint')}
          keyboard="tel"
          maxLength={30}
        />
      </Field>
      <Field label="wechat">
        <AppTextField
          className={styles.field}
          value={place.contactWechat}
          onChange={(contactWechat) => change({ contactWechat })}
          hint={t('enterWechatId')}
          maxLength={30}
          content="account"
        />
      </Field>
      <Field label="others">
        <div className={styles.rows}>
          {place.contactExtra.map((contact, row) => (
            <ContactRow
              // biome-ignore lint/suspicious/noArrayIndexKey: rows are never removed or moved
              key={row}
              {...contact}
              onChange={(values) => form.changeContact(row, values)}
            />
          ))}
          {hasRoomForContact && (
            <Pressable className={styles.add} label={t('others')} onClick={addContact}>
              <Icon name="assets/images/club_add_10.svg" width={16} />
            </Pressable>
          )}
        </div>
      </Field>
    </div>
  );
});

const Field = observer(function Field({ label, children }: { label: TextKey; children: ReactNode }) {
  return (
    <div className={styles.line}>
      <span className={styles.label}>{t(label)}</span>
      {children}
    </div>
  );
});

interface ContactRowProps {
  type: string;
  id: string;
  /**
   * Receives just the half that changed. `changeContact` assigns it onto the existing row, so
   * typing a platform keeps the id that was entered before.
   */
  onChange: (values: { type?: string; id?: string }) => void;
}

/**
 * A row counts as empty if both inputs are blank after trimming. With type '' and id 'moon', it is
 * still sent.
 */
const ContactRow = observer(function ContactRow({ type, id, onChange }: ContactRowProps) {
  return (
    <>
      <AppTextField
        className={styles.field}
        value={type}
        onChange={(next) => onChange({ type: next })}
        hint={t('socialPlatform')}
        maxLength={15}
      />
      <AppTextField
        className={styles.field}
        value={id}
        onChange={(next) => onChange({ id: next })}
        hint={t('enterContactInfo')}
        maxLength={100}
        content="account"
      />
    </>
  );
});
