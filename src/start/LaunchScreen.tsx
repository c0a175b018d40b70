import { GradientActionButton } from '@/ui_kit/buttons/GradientActionButton';
import { PhoneFrame } from '@/ui_kit/layout/PhoneFrame';
import styles from './SplashPage.module.css';

/** The splash picture alone, while the code and the stores behind the app are still on their way. */
export function LaunchScreen({ failed = false }: { failed?: boolean }) {
  return (
    <PhoneFrame>
      <div className={styles.splash}>{failed && <StartFailed />}</div>
    </PhoneFrame>
  );
}

/** Its words stand here in both languages: the texts may be among what didn't arrive. */
const StartFailed = () => (
  <div className={styles.question}>
    <p>加载失败 Load Failed</p>
    <GradientActionButton onClick={() => location.reload()}>重试 Retry</GradientActionButton>
  </div>
);
