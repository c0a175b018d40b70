import { observer } from 'mobx-react-lite';
import { type FocusEvent, type MouseEvent, type ReactNode, useState } from 'react';
import { useBackHandler } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { copyText } from '@/device/clipboard';
import { Pressable } from '../buttons/Pressable';
import { showToast } from '../feedback/overlay';
import styles from './CopyPopup.module.css';

interface CopyPopupProps {
  text: string;
  /** The text as it is drawn. */
  children: ReactNode;
}

/** So near to the screen's top, in pixels, there is no room above a text. */
const TOP = 100;

/** A tap on a text offers to copy it. */
export const CopyPopup = observer(function CopyPopup({ text, children }: CopyPopupProps) {
  const [place, setPlace] = useState<'above' | 'below'>();
  const close = () => setPlace(undefined);
  useBackHandler(place && close);
  const toggle = ({ currentTarget }: MouseEvent) => {
    if (place || text.trim() === '') close();
    else setPlace(currentTarget.getBoundingClientRect().top < TOP ? 'below' : 'above');
  };
  const copy = async () => {
    close();
    await copyText(text);
    showToast(text);
  };
  // The user has turned to something else.
  const leave = ({ currentTarget, relatedTarget }: FocusEvent) =>
    currentTarget.parentElement!.contains(relatedTarget as Node | null) || close();
  return (
    <span className={styles.anchor}>
      <Pressable press="none" aria-expanded={place !== undefined} onClick={toggle} onBlur={leave}>
        {children}
      </Pressable>
      {place && (
        <span className={styles.popup} data-place={place}>
          <Pressable onClick={() => void copy()}>{t('copy')}</Pressable>
        </span>
      )}
    </span>
  );
});
