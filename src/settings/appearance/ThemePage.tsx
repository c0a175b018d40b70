/*
 * Lists the theme modes as rows, of which the one in the settings is checked. A tap applies the
 * mode at once, and the observer then moves the check mark.
 */
import { observer } from 'mobx-react-lite';
import { useServices } from '@/app/services';
import type { ThemeMode } from '@/app/settings/AppSettingsService';
import { type TextKey, t } from '@/app/texts/texts';
import { Page } from '@/ui_kit/layout/Page';
import { Row, RowCard } from '@/ui_kit/rows/Row';

/**
 * The rows appear in this order. The mode is also the React key, so each may occur only once.
 */
const modes: [ThemeMode, TextKey][] = [
  ['system', 'followSystem'],
  ['light', 'lightMode'],
  ['dark', 'darkMode'],
];

export default observer(function ThemePage() {
  const { settings } = useServices();
  return (
    <Page title={t('themeSettings')} background="gray" testId="setting_theme">
      <RowCard>
        {modes.map(([mode, name]) => (
          <Row
            key={mode}
            title={t(name)}
            checked={settings.themeMode === mode}
            onClick={() => settings.setThemeMode(mode)}
          />
        ))}
      </RowCard>
    </Page>
  );
});
