import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { useClose } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { Pressable, type PressableProps } from '../buttons/Pressable';
import { Icon } from '../images/Icon';
import styles from './ActionSheet.module.css';

interface ActionSheetProps {
  children: ReactNode;
  /** Whether each tap takes effect immediately. The last button then says Done instead of Cancel. */
  appliesImmediately?: boolean;
}

/** The content of a bottom sheet with a few actions, which are `ActionRow`s. */
export const ActionSheet = observer(function ActionSheet({ children, appliesImmediately }: ActionSheetProps) {
  const close = useClose();
  return (
    <div className={styles.sheet} data-testid="action_sheet">
      {children}
      <div className={styles.separator} />
      <ActionRow onClick={() => close()}>{t(appliesImmediately ? 'done' : 'cancel')}</ActionRow>
    </div>
  );
});

interface ActionRowProps extends PressableProps {
  /** Shows the label in red, for an action that deletes or reports something. */
  isDestructive?: boolean;
  /** Makes the row a radio button. */
  checked?: boolean;
}

export function ActionRow({ isDestructive = false, checked, children, ...rest }: ActionRowProps) {
  return (
    <Pressable
      press="row"
      className={styles.row}
      role={checked === undefined ? undefined : 'radio'}
      aria-checked={checked}
      data-destructive={isDestructive}
      {...rest}
    >
      {children}
      {checked && <Icon className={styles.check} name="assets/images/icon_yes_20.svg" width={20} />}
    </Pressable>
  );
}
