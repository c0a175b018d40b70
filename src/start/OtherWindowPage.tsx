import { observer } from 'mobx-react-lite';
import { t } from '@/app/texts/texts';
import { GradientActionButton } from '@/ui_kit/buttons/GradientActionButton';
import { PhoneFrame } from '@/ui_kit/layout/PhoneFrame';
import styles from './SplashPage.module.css';

/**
 * Shown if the app already runs in another window. Two windows
 * would overwrite each other's messages, so the user chooses one.
 */
export const OtherWindowPage = observer(function OtherWindowPage({ onUseHere }: { onUseHere: () => void }) {
  return (
    <PhoneFrame>
      <div className={styles.splash}>
        <div className={styles.question}>
          <p>{t('otherWindow')}</p>
          <GradientActionButton onClick={onUseHere}>{t('useHere')}</GradientActionButton>
        </div>
      </div>
    </PhoneFrame>
  );
});
