import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import styles from './PickerSheet.module.css';

interface PickerSheetProps {
  title: string;
  /** If this is undefined, the button is disabled. */
  onDone: (() => void) | undefined;
  children: ReactNode;
}

/** The layout of all sheets that edit one field of the profile. */
export const PickerSheet = observer(function PickerSheet({ title, onDone, children }: PickerSheetProps) {
  return (
    <div className={styles.sheet} data-testid="picker">
      <header className={styles.header}>
        <h2>{title}</h2>
        <Pressable disabled={!onDone} onClick={onDone}>
          {t('done')}
        </Pressable>
      </header>
      {children}
    </div>
  );
});
