/*
 * Shows the dialog that offers a new app version and leads to its download page.
 * `openAppUpdateDialog` runs through one shared `SingleFlight`, which opens the dialog as a
 * navigation layer. Neither a tap on the barrier nor the back button closes it, so declining is
 * the only way out that the dialog itself offers, and a forced update lacks that button.
 */
import { observer } from 'mobx-react-lite';
import { navigator } from '@/app/navigation/Navigator';
import { useClose } from '@/app/navigation/useLayer';
import { SingleFlight } from '@/app/SingleFlight';
import { t } from '@/app/texts/texts';
import { outsideApps } from '@/device/outsideApps';
import { AppButton } from '@/ui_kit/buttons/AppButton';
import { showTipBanner } from '@/ui_kit/feedback/overlay';
import { AppImage } from '@/ui_kit/images/AppImage';
import styles from './AppUpdateDialog.module.css';

interface AppUpdateDialogProps {
  /**
   * Without a leading "v", which the dialog adds: 3.1.0 is shown as v3.1.0.
   */
  version: string;
  changelog: string;
  url: string;
  /**
   * Removes the decline button and widens the remaining one from 122 to 255.
   */
  isForce: boolean;
  /**
   * Called only when the user declines, not when they open the download page, so that an update
   * they never installed can be offered again.
   */
  declineVersion: () => void;
}

/**
 * Opens a dialog that offers an update. Does nothing if the dialog is already open, because the login page
 * and the root screen may both call this function.
 */
export const openAppUpdateDialog = (props: AppUpdateDialogProps) => dialog.run(props);

const dialog = new SingleFlight((props: AppUpdateDialogProps) => {
  // The view keeps the props of the call that opened the dialog.
  const view = () => <AppUpdateDialog {...props} />;
  return navigator.openLayer({ kind: 'dialog', view, barrierDismissible: false, closesOnBack: false });
});

/**
 * As an observer, the dialog re-renders when another language's texts have loaded.
 */
const AppUpdateDialog = observer(function AppUpdateDialog(props: AppUpdateDialogProps) {
  const { version, changelog, url, isForce, declineVersion } = props;
  const close = useClose();
  // Opens the download page, but doesn't close the dialog, because the current version may no longer work.
  const openDownloadLink = () => {
    // A falsy result means that the page couldn't be opened. The dialog stays, so the user can try
    // again.
    if (!outsideApps.open(url)) showTipBanner(t('tip'), t('downloadPageFailed'));
  };
  const decline = () => {
    declineVersion();
    close();
  };
  return (
    <section className={styles.area} data-testid="update_dialog">
      <div className={styles.card}>
        <h2 className={styles.title}>{t('newVersion')}</h2>
        <span className={styles.version}>v{version}</span>
        <p className={styles.changelog}>{changelog}</p>
        <footer className={styles.buttons}>
          {!isForce && (
            <AppButton
              width={122}
              height={36}
              radius={21}
              labelSize={14}
              background="var(--faint)"
              onClick={decline}
            >
              {t('updateNotNow')}
            </AppButton>
          )}
          <AppButton
            width={isForce ? 255 : 122}
            height={36}
            radius={21}
            labelSize={14}
            onClick={openDownloadLink}
          >
            {t('updateNow')}
          </AppButton>
        </footer>
      </div>
      <AppImage
        className={styles.rocket}
        source="asset"
        path="assets/source/update_icon.svg"
        width={88}
        height={96}
      />
    </section>
  );
});
