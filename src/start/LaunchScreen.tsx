import { GradientActionButton } from '@/ui_kit/buttons/GradientActionButton';
import { PhoneFrame } from '@/ui_kit/layout/PhoneFrame';
import styles from './SplashPage.module.css';

/** The splash picture alone, while the code and the stores behind the app are still on their way. */
export function LaunchScreen({ failed = false }: { failed?: boolean }) {
  return (
    <PhoneFrame>
      <div className={styles.splash}>{isSecureContext ? failed && <StartFailed /> : <NeedsLocalhost />}</div>
    </PhoneFrame>
  );
}

// The words stand here in both languages: the texts may be among what didn't arrive.

const StartFailed = () => (
  <div className={styles.question}>
    <p>加载失败 Load Failed</p>
    <GradientActionButton onClick={() => location.reload()}>重试 Retry</GradientActionButton>
  </div>
);

/** At any other address on plain http, browsers keep storage, ciphers, camera and position from a page. */
function NeedsLocalhost() {
  const port = location.port || 80;
  return (
    <div className={`${styles.question} ${styles.explanation}`}>
      <p>
        浏览器不允许 http 网页使用存储、相机和定位，因此 Quon 无法在此地址运行。请不设 QUON_ADDRESS
        重新启动，用 USB 连接手机，在电脑上执行下面的命令，然后在手机上打开 http://localhost:{port}
      </p>
      <p>
        Browsers give a page on plain http no storage, camera or location, so Quon can’t run at this address.
        Start it without QUON_ADDRESS, connect the phone by USB, run this on the computer, then open
        http://localhost:{port} on the phone:
      </p>
      <code>{`adb reverse tcp:${port} tcp:${port}`}</code>
    </div>
  );
}
