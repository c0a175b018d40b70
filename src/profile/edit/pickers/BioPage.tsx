import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { useBackHandler, useClose } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { showToast } from '@/ui_kit/feedback/overlay';
import { Page } from '@/ui_kit/layout/Page';
import { mayBeSaid } from '../mayBeSaid';
import { mayLeave } from '../mayLeave';
import { DoneButton } from './DoneButton';
import styles from './TextPages.module.css';

const LONGEST = 256;
/** The count turns red when so little is left. */
const FEW = 5;

/** Answers with what the user says of himself now, which may be nothing. */
export default observer(function BioPage({ options }: { options: { text: string } }) {
  const close = useClose<string>();
  const [text, setText] = useState(options.text);
  const left = LONGEST - text.length;
  const said = text.trim();
  const isSame = [text, said].includes(options.text);
  const submit = async () => {
    if (isSame) return showToast(t('noChanges'));
    if (await mayBeSaid(said)) close(said);
  };
  const askToLeave = async () => {
    if (await mayLeave()) close();
  };
  useBackHandler(isSame ? undefined : askToLeave);
  return (
    <Page
      title={t('editBio')}
      end={<DoneButton isPale={isSame} onClick={submit} />}
      scrolls={false}
      bottom={
        <p className={styles.left} data-few={left <= FEW}>
          {left}
        </p>
      }
      testId="edit_intro"
    >
      <textarea
        className={styles.bio}
        placeholder={t('bioHint')}
        aria-label={t('bio')}
        value={text}
        maxLength={LONGEST}
        spellCheck={false}
        // biome-ignore lint/a11y/noAutofocus: the page has nothing else
        autoFocus
        onFocus={({ currentTarget }) => currentTarget.setSelectionRange(LONGEST, LONGEST)}
        onChange={({ target }) => setText(target.value)}
      />
    </Page>
  );
});
