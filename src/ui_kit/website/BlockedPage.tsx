import { observer } from 'mobx-react-lite';
import { useEffect, useRef, useState } from 'react';
import { t } from '@/app/texts/texts';
import { copyText } from '@/device/clipboard';
import { Pressable } from '../buttons/Pressable';
import styles from './InAppWebPage.module.css';

/**
 * Shown for a web page that the app can't or mustn't show. The user can copy its address and open it in a browser.
 */
export const BlockedPage = observer(function UnshownPage({ url }: { url: string }) {
  const address = useRef<HTMLParagraphElement>(null);
  const selectedText = useSelectedText(address);
  return (
    <div className={styles.blocked}>
      <p className={styles.hint}>{t('copyLinkToView')}</p>
      <p ref={address} className={styles.address}>
        {url}
      </p>
      {selectedText && (
        // Prevents that pressing a button ends the selection.
        <div className={styles.menu} onPointerDown={(event) => event.preventDefault()}>
          <Pressable onClick={() => copyText(selectedText).then(() => getSelection()?.removeAllRanges())}>
            {t('copy')}
          </Pressable>
          <Pressable onClick={() => getSelection()?.selectAllChildren(address.current!)}>
            {t('selectAll')}
          </Pressable>
        </div>
      )}
    </div>
  );
});

/** Returns the text that the user has selected in an element. */
function useSelectedText(element: React.RefObject<HTMLElement | null>): string {
  const [text, setText] = useState('');
  useEffect(() => {
    const onSelectionChange = () => {
      const selection = getSelection();
      const isInElement = selection?.anchorNode && element.current?.contains(selection.anchorNode);
      setText(isInElement ? selection.toString() : '');
    };
    document.addEventListener('selectionchange', onSelectionChange);
    return () => document.removeEventListener('selectionchange', onSelectionChange);
  }, [element]);
  return text;
}
