import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { useClose } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { Pressable, type PressableProps } from '../buttons/Pressable';
import { Icon } from '../images/Icon';
import styles from './ActionSheet.module.css';

interface ActionSheetProps {
  children: ReactNode;
  /** What is chosen here holds at once: there is nothing to cancel. */
  appliesImmediately?: boolean;
}

/** The content of a sheet that offers a few things to do: `ActionRow`s, and Cancel below them. */
export const ActionSheet = observer(function ActionSheet({ children, appliesImmediately }: ActionSheetProps) {
  const close = useClose();
  return (
    <div className={styles.sheet} data-testid="action_sheet">
      {children}
      <div className={styles.band} />
      <ActionRow onClick={() => close()}>{t(appliesImmediately ? 'done' : 'cancel')}</ActionRow>
    </div>
  );
});

interface ActionRowProps extends PressableProps {
  /** Something is lost or reported. */
  isDestructive?: boolean;
  /** For a row that is one of several choices. */
  checked?: boolean;
}

export function ActionRow({ isDestructive = false, checked, children, ...rest }: ActionRowProps) {
  const choice = checked !== undefined && { role: 'radio', 'aria-checked': checked };
  return (
    <Pressable press="row" className={styles.row} data-destructive={isDestructive} {...choice} {...rest}>
      {children}
      {checked && <Icon className={styles.check} name="assets/images/icon_yes_20.svg" width={20} />}
    </Pressable>
  );
}
