import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import styles from './PickerSheet.module.css';

interface PickerSheetProps {
  title: string;
  /** Nothing while there is nothing new to take. */
  onDone: (() => void) | undefined;
  children: ReactNode;
}

/** The frame of the sheets in which one field of the profile is chosen. */
export const PickerSheet = observer(function PickerSheet({ title, onDone, children }: PickerSheetProps) {
  return (
    <div className={styles.sheet} data-low data-testid="picker">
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
