import { observer } from 'mobx-react-lite';
import { useEffect, useRef, useState } from 'react';
import { t } from '@/app/texts/texts';
import { copyText } from '@/device/clipboard';
import { Pressable } from '../buttons/Pressable';
import styles from './InAppWebPage.module.css';

/** For a page that the app doesn't show: its address, to copy and to open in a browser. */
export const UnshownPage = observer(function UnshownPage({ url }: { url: string }) {
  const address = useRef<HTMLParagraphElement>(null);
  const selected = useSelectedText(address);
  return (
    <div className={styles.unshown}>
      <p className={styles.hint}>{t('copyLinkToView')}</p>
      <p ref={address} className={styles.address}>
        {url}
      </p>
      {selected && (
        // Pressing a button would end the selection.
        <div className={styles.menu} onPointerDown={(event) => event.preventDefault()}>
          <Pressable onClick={() => copyText(selected).then(() => getSelection()?.removeAllRanges())}>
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

/** What the user has selected within an element. */
function useSelectedText(element: React.RefObject<HTMLElement | null>): string {
  const [text, setText] = useState('');
  useEffect(() => {
    const follow = () => {
      const selection = getSelection();
      const isWithin = selection?.anchorNode && element.current?.contains(selection.anchorNode);
      setText(isWithin ? selection.toString() : '');
    };
    document.addEventListener('selectionchange', follow);
    return () => document.removeEventListener('selectionchange', follow);
  }, [element]);
  return text;
}
