import { observer } from 'mobx-react-lite';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import styles from './ChoicePage.module.css';

interface DoneButtonProps {
  /** If this is undefined, the button is disabled. */
  onClick: (() => void) | undefined;
  /** The button looks disabled but still works, so that `onClick` can tell the user what is missing. */
  looksDisabled?: boolean;
}

/** The button in the title bar of pages that edit one field of the profile. */
export const DoneButton = observer(function DoneButton({
  onClick,
  looksDisabled = !onClick,
}: DoneButtonProps) {
  return (
    <Pressable className={styles.done} data-pale={looksDisabled} disabled={!onClick} onClick={onClick}>
      {t('done')}
    </Pressable>
  );
});
