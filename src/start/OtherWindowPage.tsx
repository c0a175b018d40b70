import { observer } from 'mobx-react-lite';
import { t } from '@/app/texts/texts';
import { GradientActionButton } from '@/ui_kit/buttons/GradientActionButton';
import { PhoneFrame } from '@/ui_kit/layout/PhoneFrame';
import styles from './SplashPage.module.css';

/** Two windows would write to the same messages: the app runs in one, and the user says which. */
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
