/*
 * Shows the language picker with the number of selected languages in the title, and reports every
 * new selection to the caller immediately.
 */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { t } from '@/app/texts/texts';
import { LanguagePicker } from '@/ui_kit/languages/LanguagePicker';
import { Page } from '@/ui_kit/layout/Page';
import styles from './LanguagesPage.module.css';

export interface LanguagesPageOptions {
  chosen: readonly number[];
  /** Called after each tap, because the page has no button to confirm the selection. */
  onChange: (chosen: number[]) => void;
}

export default observer(function LanguagesPage({ options }: { options: LanguagesPageOptions }) {
  // The options keep the list from the time when the page was opened, so later selections need
  // their own state. Without it, the count and the ticks would stand still.
  const [chosen, setChosen] = useState(options.chosen);
  const change = (languages: number[]) => {
    setChosen(languages);
    options.onChange(languages);
  };
  const title = (
    <>
      {t('languageCount', { x: chosen.length })}
      <small className={styles.hint}>{t('languageCountHint')}</small>
    </>
  );
  return (
    <Page title={title} scrolls={false} testId="choose_language">
      <LanguagePicker chosen={chosen} onChange={change} isPage />
    </Page>
  );
});
