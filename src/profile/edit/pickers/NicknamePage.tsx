/*
 * Lets the user edit the nickname and closes with the new one once it is long enough, different
 * and free of banned words. The button and the keyboard's submit action share `submit`, so both go
 * through the same checks.
 */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { limitNickname, MIN_NICKNAME_LENGTH } from '@/account/profile/nickname';
import { useClose } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { showToast } from '@/ui_kit/feedback/overlay';
import { AppTextField } from '@/ui_kit/inputs/AppTextField';
import { Page } from '@/ui_kit/layout/Page';
import { ensureNoBannedWords } from '../ensureNoBannedWords';
import { DoneButton } from './DoneButton';
import styles from './TextPages.module.css';

export default observer(function NicknamePage({ options }: { options: { text: string } }) {
  const close = useClose<string>();
  const [text, setText] = useState(options.text);
  const isShort = text.length < MIN_NICKNAME_LENGTH;
  const submit = async () => {
    // The length is checked first, so a nickname that is both too short and unchanged gets the
    // message about its length. `looksDisabled` below repeats these two conditions and has to stay
    // in step with them.
    if (isShort) return showToast(t('nicknameTooShort'));
    if (text === options.text) return showToast(t('noChanges'));
    if (await ensureNoBannedWords(text)) close(text);
  };
  return (
    <Page
      title={t('changeNickname')}
      end={<DoneButton looksDisabled={isShort || text === options.text} onClick={submit} />}
      testId="edit_name"
    >
      <AppTextField
        className={styles.name}
        hint={t('enterNickname')}
        value={text}
        onChange={setText}
        format={limitNickname}
        onSubmit={submit}
        clearable
        autoFocus
      />
    </Page>
  );
});
