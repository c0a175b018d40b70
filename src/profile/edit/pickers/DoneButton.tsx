import { observer } from 'mobx-react-lite';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import styles from './ChoicePage.module.css';

interface DoneButtonProps {
  /** Nothing while there is nothing new to take. */
  onClick: (() => void) | undefined;
  /** Pale, but it answers a tap with what is missing. */
  isPale?: boolean;
}

/** Ends a page in which one field of the profile is edited. */
export const DoneButton = observer(function DoneButton({ onClick, isPale = !onClick }: DoneButtonProps) {
  return (
    <Pressable className={styles.done} data-pale={isPale} disabled={!onClick} onClick={onClick}>
      {t('done')}
    </Pressable>
  );
});
