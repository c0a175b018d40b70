import { observer } from 'mobx-react-lite';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { t } from '@/app/texts/texts';
import { AppButton } from '@/ui_kit/buttons/AppButton';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage } from '@/ui_kit/images/AppImage';
import styles from './TeenModeView.module.css';

/**
 * Shown instead of the map in teen mode. Only the account that turned on teen mode can turn it off. Other
 * accounts can log out in the settings.
 */
export const TeenModeView = observer(function TeenModeView() {
  return (
    <div className={styles.view} data-testid="teen_mode">
      <AppImage source="asset" path="assets/source/icon_teenager.svg" width={127} height={112} />
      <h1 className={styles.title}>{t('teenModeIsOn')}</h1>
      <p className={styles.hint}>{t('teenModeIsOnHint')}</p>
      <AppButton
        className={styles.leave}
        width={295}
        height={36}
        radius={21}
        labelSize={14}
        onClick={() => openNamedRoute('/me_setting_young')}
      >
        {t('teenModeTurnOff')}
      </AppButton>
      <Pressable className={styles.settings} onClick={() => openNamedRoute('/me_setting_index')}>
        {t('settings')}
      </Pressable>
    </div>
  );
});
