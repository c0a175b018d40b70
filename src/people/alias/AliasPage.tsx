/*
 * Lets the user edit a person's alias and saves it through `People.setAlias`. The stored alias
 * fills the field until the user types, so one that `loadAliases` brings in later still appears. A
 * successful save closes the page; a refused one leaves it open with the typed text.
 */
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { useClose } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { AppButton } from '@/ui_kit/buttons/AppButton';
import { AppTextField } from '@/ui_kit/inputs/AppTextField';
import { Page } from '@/ui_kit/layout/Page';
import { isBlank } from '@/ui_kit/text/isBlank';
import { loadAliases } from '../loadAliases';
import { usePeople } from '../People';
import styles from './AliasPage.module.css';

const MAX_LENGTH = 20;

/** Edits the private name that the user gives a person. An empty alias restores the person's nickname. */
export default observer(function AliasPage({ options: { userId } }: { options: { userId: number } }) {
  const people = usePeople();
  const { alias, imUid } = people.get(userId);
  const [typed, setTyped] = useState<string>();
  // `undefined` means that the user hasn't typed yet. A cleared field is '' and stays empty,
  // because `??` doesn't fall back to the alias for it.
  const text = typed ?? alias;
  const [isSaving, setSaving] = useState(false);
  const close = useClose();
  // Runs again once the IM uid is known, since `loadAliases` requests nothing for an empty one.
  useEffect(() => void loadAliases(people, [{ imUid }]), [people, imUid]);
  const save = async () => {
    // The keyboard's submit action also ends up here, so a second save is stopped while one is
    // running.
    if (isSaving) return;
    if (text === alias) return close();
    setSaving(true);
    // Spaces alone count as empty and restore the nickname; ' Bo ' is saved as 'Bo'.
    const isSaved = await people.setAlias(userId, isBlank(text) ? '' : text.trim());
    setSaving(false);
    if (isSaved) close();
  };
  return (
    <Page
      title={t('setAlias')}
      testId="chat_alias"
      end={
        <AppButton
          className={`${styles.save} ${text === alias ? styles.same : ''}`}
          width={52}
          height={26}
          radius={13}
          labelSize={12}
          busy={isSaving}
          onClick={() => void save()}
        >
          {t('save')}
        </AppButton>
      }
    >
      <AppTextField
        value={text}
        onChange={setTyped}
        hint={t('setAlias')}
        maxLength={MAX_LENGTH}
        action="done"
        onSubmit={() => void save()}
        autoFocus
        clearable
        className={styles.field}
      />
    </Page>
  );
});
