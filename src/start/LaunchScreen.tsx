import { GradientActionButton } from '@/ui_kit/buttons/GradientActionButton';
import { PhoneFrame } from '@/ui_kit/layout/PhoneFrame';
import { isBrowserSupported } from './isBrowserSupported';
import styles from './SplashPage.module.css';

/** Shows the splash picture while the app's code and stored data are loading. */
export function LaunchScreen({ failed = false }: { failed?: boolean }) {
  return (
    <PhoneFrame>
      <div className={styles.splash}>
        <Problem failed={failed} />
      </div>
    </PhoneFrame>
  );
}

function Problem({ failed }: { failed: boolean }) {
  if (!isSecureContext) return <NeedsLocalhost />;
  if (!isBrowserSupported) return <BrowserTooOld />;
  return failed && <StartFailed />;
}

// These texts are in both languages, because the translations may have failed to load.

const StartFailed = () => (
  <div className={styles.question}>
    <p>加载失败 Load Failed</p>
    <GradientActionButton onClick={() => location.reload()}>重试 Retry</GradientActionButton>
  </div>
);

const BrowserTooOld = () => (
  <div className={`${styles.question} ${styles.explanation}`}>
    <p>当前浏览器版本过低，无法运行 Quon。请更新浏览器。</p>
    <p>This browser is too old for Quon. Please update it.</p>
  </div>
);

/**
 * Without HTTPS, browsers allow pages to use storage,
 * encryption, the camera and the location only on localhost.
 */
function NeedsLocalhost() {
  const port = location.port || 80;
  return (
    <div className={`${styles.question} ${styles.explanation}`}>
      <p>
        浏览器不允许 http 网页使用存储、相机和定位，因此 Quon 无法在此地址运行。请不设 QUON_ADDRESS
        重新启动，用 USB 连接手机，在电脑上执行下面的命令，然后在手机上打开 http://localhost:{port}
      </p>
      <p>
        Browsers don’t let pages on plain http use storage, the camera or your location, so Quon can’t run at
        this address. Restart it without QUON_ADDRESS, connect the phone by USB, run the command below on the
        computer, then open http://localhost:{port} on the phone:
      </p>
      <code>{`adb reverse tcp:${port} tcp:${port}`}</code>
    </div>
  );
}
