import { observer } from 'mobx-react-lite';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { Icon } from '@/ui_kit/images/Icon';
import { useIm } from './imOf';
import styles from './OtherDeviceNotice.module.css';

/**
 * Shown while another device uses the account, so that no messages arrive here. Tapping the notice offers to
 * take the account back.
 */
export const OtherDeviceNotice = observer(function OtherDeviceNotice() {
  const im = useIm();
  if (!im.isUsedOnOtherDevice) return null;
  return (
    <Pressable
      press="row"
      className={styles.notice}
      data-testid="elsewhere_notice"
      onClick={() => void im.offerToReclaimSession()}
    >
      {t('loggedInElsewhere')}
      <Icon name="assets/images/button_right_9.svg" width={9} />
    </Pressable>
  );
});
