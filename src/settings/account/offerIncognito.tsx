/*
 * Shows a bottom sheet with three ways on: hide, delete anyway or cancel. Hiding turns on three
 * privacy switches together behind a BlockingAction, and the account page is left only once that
 * is confirmed and the user has closed the message about it. Deleting opens the deletion page by
 * its route.
 */
import { observer } from 'mobx-react-lite';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { useClose } from '@/app/navigation/useLayer';
import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { showRoundedBottomSheet } from '@/ui_kit/dialogs/showRoundedBottomSheet';
import { showTipDialog } from '@/ui_kit/dialogs/showTipDialog';
import { BlockingAction } from '@/ui_kit/feedback/BlockingAction';
import { showToast } from '@/ui_kit/feedback/overlay';
import { switchesOf } from '../switches/AccountSwitches';
import styles from './offerIncognito.module.css';

/**
 * Offers to hide the user from others, as an alternative to deleting the account. If the user accepts,
 * `leave` is called, which closes the account page.
 */
export async function offerIncognito(services: Services, leave: () => void): Promise<void> {
  const choice = await showRoundedBottomSheet<'hide' | 'delete'>(<IncognitoSheet />);
  if (choice === 'delete') await openNamedRoute('/me_setting_delete');
  // Cancelling closes the sheet without a value, so it ends here like "delete" does, with no
  // switch touched.
  if (choice !== 'hide') return;
  const switches = switchesOf(services);
  const result = await new BlockingAction(services.reportError).run(() =>
    switches.turnOn(['hiddenMap', 'hiddenIncity', 'hiddenNearby']),
  );
  // A pending change isn't confirmed yet, so the user is told and stays on the page. Any other
  // result but "confirmed" also ends here, without a message from this function.
  if (result === 'pending') showToast(t('serviceUnavailable'));
  if (result !== 'confirmed') return;
  await showTipDialog(t('incognitoModeIsOn'));
  leave();
}

const IncognitoSheet = observer(function IncognitoSheet() {
  const close = useClose<'hide' | 'delete'>();
  return (
    <div className={styles.sheet} data-testid="incognito">
      <h2 className={styles.title}>{t('importantNotes')}</h2>
      <p className={styles.offer}>{t('incognitoModeOffer')}</p>
      <Pressable className={styles.row} press="row" data-kind="hide" onClick={() => close('hide')}>
        {t('incognitoModeTurnOn')}
      </Pressable>
      <Pressable className={styles.row} press="row" data-kind="leave" onClick={() => close('delete')}>
        {t('deleteAccountAnyway')}
      </Pressable>
      <Pressable className={styles.row} press="row" data-kind="cancel" onClick={() => close()}>
        {t('cancel')}
      </Pressable>
    </div>
  );
});
