import { observer } from 'mobx-react-lite';
import { type FocusEvent, type MouseEvent, type ReactNode, useState } from 'react';
import { useBackHandler } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { Pressable } from '../buttons/Pressable';
import styles from './CopyPopup.module.css';
import { copyWithToast } from './copyWithToast';

interface CopyPopupProps {
  text: string;
  /** The content on the page. It can differ from the copied `text`. */
  children: ReactNode;
}

/** If the text is closer than this to the top of the screen, the popup opens below the text. */
const MIN_SPACE_ABOVE_PX = 100;

/** Text that shows a Copy button when the user taps it. */
export const CopyPopup = observer(function CopyPopup({ text, children }: CopyPopupProps) {
  const [place, setPlace] = useState<'above' | 'below'>();
  const close = () => setPlace(undefined);
  useBackHandler(place && close);
  const toggle = ({ currentTarget }: MouseEvent) => {
    if (place || text.trim() === '') close();
    else setPlace(currentTarget.getBoundingClientRect().top < MIN_SPACE_ABOVE_PX ? 'below' : 'above');
  };
  const copy = () => {
    close();
    void copyWithToast(text);
  };
  const onBlur = ({ currentTarget, relatedTarget }: FocusEvent) => {
    const isOnPopup = currentTarget.parentElement!.contains(relatedTarget as Node | null);
    if (!isOnPopup) close();
  };
  return (
    <span className={styles.anchor}>
      <Pressable press="none" aria-expanded={place !== undefined} onClick={toggle} onBlur={onBlur}>
        {children}
      </Pressable>
      {place && (
        <span className={styles.popup} data-place={place}>
          <Pressable onClick={copy}>{t('copy')}</Pressable>
        </span>
      )}
    </span>
  );
});
