/*
 * Lets the user pick which roles the Sparkle list shows. The selection is a draft inside the
 * sheet, and only the OK button passes it to the list's controller, which stores it and reloads
 * the list.
 */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { UserRole } from '@/api/schema/gen/user/v1/user_pb';
import { useClose } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { AppButton } from '@/ui_kit/buttons/AppButton';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { Icon } from '@/ui_kit/images/Icon';
import { userRoleLabel } from '@/ui_kit/users/userRoleLabel';
import type { SparkleListController } from './SparkleListController';
import styles from './SparkleRoleFilterSheet.module.css';

const { Tp, Btm, Vers, VersTp, VersBtm, Side, OthersRole } = UserRole;
/**
 * The buttons appear in this order, and a role that isn't in this array can't be chosen.
 */
const roles = [Tp, Btm, Vers, VersTp, VersBtm, Side, OthersRole];

interface SparkleRoleFilterSheetProps {
  sparkles: SparkleListController;
}

export const SparkleRoleFilterSheet = observer(function SparkleRoleFilterSheet({
  sparkles,
}: SparkleRoleFilterSheetProps) {
  const close = useClose();
  // Starts with the filter in use. Closing the sheet without confirming leaves that filter as it
  // was.
  const [selected, setSelected] = useState(sparkles.selectedRoles);
  // Builds a new array each time, because the controller still holds the first one. Toggling Tp in
  // [Tp, Side] gives [Side], and then toggling Vers gives [Side, Vers].
  const toggle = (role: UserRole) =>
    setSelected(selected.includes(role) ? selected.filter((other) => other !== role) : [...selected, role]);
  // An empty selection, as after a reset, is valid and shows all roles.
  const confirm = () => {
    close();
    sparkles.confirmRoleFilter(selected);
  };
  const size = { width: 168, height: 36, radius: 18, labelSize: 13 };
  return (
    <div className={styles.sheet} data-testid="filter">
      <Icon name="assets/images/amap_arrow_down.svg" width={39} height={11} color="var(--outline)" />
      <h2 className={styles.title}>{t('roleFilter')}</h2>
      <div className={styles.roles}>
        {roles.map((role) => (
          <Pressable
            key={role}
            className={styles.role}
            aria-pressed={selected.includes(role)}
            onClick={() => toggle(role)}
          >
            {userRoleLabel(role)}
          </Pressable>
        ))}
      </div>
      <footer className={styles.answers}>
        <AppButton kind="secondary" {...size} onClick={() => setSelected([])}>
          {t('reset')}
        </AppButton>
        <AppButton {...size} onClick={confirm}>
          {t('ok')}
        </AppButton>
      </footer>
    </div>
  );
});
