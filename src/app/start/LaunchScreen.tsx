import { PhoneFrame } from '@/ui_kit/layout/PhoneFrame';
import styles from './SplashPage.module.css';

/** The splash picture alone, while the code and the stores behind the app are still on their way. */
export function LaunchScreen() {
  return (
    <PhoneFrame>
      <div className={styles.splash} />
    </PhoneFrame>
  );
}
