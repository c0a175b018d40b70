import { observer } from 'mobx-react-lite';
import { t } from '@/app/texts/texts';
import { Pressable } from '../buttons/Pressable';
import styles from './SheetHeader.module.css';

interface SheetHeaderProps {
  title: string;
  onCancel: () => void;
  onConfirm: () => void;
}

/** The header of a sheet in which the user enters something: a Cancel button, the title and an OK button. */
export const SheetHeader = observer(function SheetHeader({ title, onCancel, onConfirm }: SheetHeaderProps) {
  return (
    <header className={styles.header}>
      <Pressable className={styles.cancel} onClick={onCancel}>
        {t('cancel')}
      </Pressable>
      <h2 className={styles.title}>{title}</h2>
      <Pressable className={styles.confirm} onClick={onConfirm}>
        {t('ok')}
      </Pressable>
    </header>
  );
});
