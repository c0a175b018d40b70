import { observer } from 'mobx-react-lite';
import { navigator } from '@/app/navigation/Navigator';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { useClose } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { showRoundedBottomSheet } from '@/ui_kit/dialogs/showRoundedBottomSheet';
import { showTipDialog } from '@/ui_kit/dialogs/showTipDialog';
import { useSwitches } from '../switches/AccountSwitches';
import styles from './offerIncognito.module.css';

/** Before somebody deletes his account: perhaps he only wants not to be seen. */
export async function offerIncognito(): Promise<void> {
  const leaves = await showRoundedBottomSheet<boolean>(<IncognitoSheet />);
  if (leaves) await openNamedRoute('/me_setting_delete');
}

const IncognitoSheet = observer(function IncognitoSheet() {
  const close = useClose<boolean>();
  const switches = useSwitches();
  const hide = async () => {
    close();
    if (await switches.turnOn(['hiddenMap', 'hiddenIncity', 'hiddenNearby']))
      // He stays: there is nothing more to do on the account's page.
      await showTipDialog(t('incognitoModeIsOn'), { onPressed: () => navigator.closePage() });
  };
  return (
    <div className={styles.sheet} data-testid="incognito">
      <h2 className={styles.title}>{t('importantNotes')}</h2>
      <p className={styles.offer}>{t('incognitoModeOffer')}</p>
      <Pressable className={styles.row} press="row" data-kind="hide" onClick={hide}>
        {t('incognitoModeTurnOn')}
      </Pressable>
      <Pressable className={styles.row} press="row" data-kind="leave" onClick={() => close(true)}>
        {t('deleteAccountAnyway')}
      </Pressable>
      <Pressable className={styles.row} press="row" data-kind="cancel" onClick={() => close()}>
        {t('cancel')}
      </Pressable>
    </div>
  );
});
