import { observer } from 'mobx-react-lite';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { Icon } from '@/ui_kit/images/Icon';
import styles from './ElsewhereNotice.module.css';
import { useIm } from './imOf';

/** Says that nothing arrives here, as another phone has the account. A tap asks whether to take it back. */
export const ElsewhereNotice = observer(function ElsewhereNotice() {
  const im = useIm();
  if (!im.isUsedOnOtherDevice) return null;
  return (
    <Pressable
      press="row"
      className={styles.notice}
      data-testid="elsewhere_notice"
      onClick={() => void im.askToReclaimSession()}
    >
      {t('loggedInElsewhere')}
      <Icon name="assets/images/button_right_9.svg" width={9} />
    </Pressable>
  );
});
