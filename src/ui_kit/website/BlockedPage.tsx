/*
 * Renders a hint and the URL, plus a menu that exists only while text of that URL is selected. The
 * browser's selection is the source of truth: a listener mirrors it into React state, and the
 * buttons read that state or change the selection itself.
 */
import { observer } from 'mobx-react-lite';
import { type RefObject, useEffect, useRef, useState } from 'react';
import { t } from '@/app/texts/texts';
import { Pressable } from '../buttons/Pressable';
import { copyWithToast } from '../text/copyWithToast';
import styles from './InAppWebPage.module.css';

/** Shown instead of an untrusted or broken web page. The user can copy its URL and open it in a browser. */
export const BlockedPage = observer(function BlockedPage({ url }: { url: string }) {
  const urlText = useRef<HTMLParagraphElement>(null);
  const selectedText = useSelectedText(urlText);
  // Clearing the selection fires `selectionchange`, which empties `selectedText` and thereby
  // removes the menu. It comes after the await, so the selection stays if copying rejects.
  const copySelectedText = async () => {
    await copyWithToast(selectedText, t('copied'));
    getSelection()?.removeAllRanges();
  };
  return (
    <div className={styles.blocked}>
      <p className={styles.hint}>{t('copyLinkToView')}</p>
      <p ref={urlText} className={styles.url}>
        {url}
      </p>
      {selectedText && (
        // Keeps the text selected when a button is pressed.
        <div className={styles.menu} onPointerDown={(event) => event.preventDefault()}>
          <Pressable onClick={() => void copySelectedText()}>{t('copy')}</Pressable>
          <Pressable onClick={() => getSelection()?.selectAllChildren(urlText.current!)}>
            {t('selectAll')}
          </Pressable>
        </div>
      )}
    </div>
  );
});

function useSelectedText(element: RefObject<HTMLElement | null>): string {
  const [text, setText] = useState('');
  useEffect(() => {
    const onSelectionChange = () => {
      const selection = getSelection();
      // Only the node where the selection began is tested. Without a selection `anchorNode` is
      // null, so the text becomes empty.
      const isInElement = selection?.anchorNode && element.current?.contains(selection.anchorNode);
      setText(isInElement ? selection.toString() : '');
    };
    document.addEventListener('selectionchange', onSelectionChange);
    return () => document.removeEventListener('selectionchange', onSelectionChange);
  }, [element]);
  return text;
}
