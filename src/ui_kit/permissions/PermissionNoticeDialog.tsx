/*
 * Looks up the texts for one kind of notice and turns the user's choice into the result of the
 * layer that holds the dialog. `explainPermission` opens that layer and waits for the result.
 */
import { observer } from 'mobx-react-lite';
import { useClose } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { AppButton } from '../buttons/AppButton';
import { notices, type PermissionNoticeKind } from './notices';
import styles from './PermissionNoticeDialog.module.css';

/** Explains why the app needs a permission. Closes with true if the user agrees, otherwise with false. */
export const PermissionNoticeDialog = observer(function PermissionNoticeDialog(props: {
  kind: PermissionNoticeKind;
}) {
  const close = useClose<boolean>();
  // The entry also has a `consent` key, which isn't read here: storing the agreement is up to the
  // caller, after the dialog has closed with true.
  const { reason, allow, refuse } = notices[props.kind];
  return (
    <section className={styles.card} data-testid="permission_notice">
      <h2 className={styles.title}>{t('allowQuonAccess')}</h2>
      <p className={styles.reason}>{t(reason)}</p>
      <AppButton width={253} height={40} radius={30} labelSize={14} onClick={() => close(true)}>
        {t(allow)}
      </AppButton>
      <AppButton
        kind="text"
        className={styles.refuse}
        width={253}
        height={20}
        labelSize={14}
        onClick={() => close(false)}
      >
        {t(refuse)}
      </AppButton>
    </section>
  );
});
