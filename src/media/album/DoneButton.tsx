/*
 * Ends the choice from the album page as well as from the preview. The button is disabled while
 * nothing is selected, so it can't confirm an empty selection.
 */
import { observer } from 'mobx-react-lite';
import { t } from '@/app/texts/texts';
import { AppButton } from '@/ui_kit/buttons/AppButton';
import type { AlbumController } from './AlbumController';
import styles from './AlbumPage.module.css';

/** A button that confirms the selection and shows the number of selected entries. */
export const DoneButton = observer(function DoneButton({ album }: { album: AlbumController }) {
  // Three selected entries add "(3)" to the label, none leaves it bare.
  const { length } = album.selection;
  return (
    <AppButton
      className={styles.done}
      height={30}
      radius={15}
      labelSize={13}
      disabled={length === 0}
      onClick={() => album.confirm()}
    >
      {t('done') + (length > 0 ? ` (${length})` : '')}
    </AppButton>
  );
});
