import { observer } from 'mobx-react-lite';
import { useEffect } from 'react';
import { useServices } from '@/app/services';
import { type Language, t, texts } from '@/app/texts/texts';
import { showAndReportError } from '@/ui_kit/feedback/showAndReportError';
import { Page } from '@/ui_kit/layout/Page';
import { Row, RowCard } from '@/ui_kit/rows/Row';

/** Each name is written in its own language, so that the speakers of that language can read it. */
const languages: [Language, string][] = [
  ['zh', '简体中文'],
  ['en', 'English'],
];

export default observer(function LanguagePage() {
  const { settings, reportError } = useServices();
  useEffect(() => texts.preload(), []);
  // The translations may fail to load, for example offline. The user can tap again to retry.
  const choose = (language?: Language) =>
    settings
      .setLanguage(language)
      .catch((error) => showAndReportError(error, reportError, 'serviceUnavailable'));
  return (
    <Page title={t('languageSettings')} background="gray" testId="setting_language">
      <RowCard>
        <Row title={t('followSystem')} checked={!settings.chosenLanguage} onClick={() => choose()} />
        {languages.map(([language, name]) => (
          <Row
            key={language}
            title={name}
            checked={settings.chosenLanguage === language}
            onClick={() => choose(language)}
          />
        ))}
      </RowCard>
    </Page>
  );
});
