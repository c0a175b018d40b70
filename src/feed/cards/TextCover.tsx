import { type ReactNode, useLayoutEffect, useRef } from 'react';
import { w } from '@/ui_kit/layout/units';
import styles from './TextCover.module.css';

const LARGEST = 32;
const SMALLEST = 12;

/** A post's words in place of a picture, as large as they fit. */
export function TextCover({ text, children }: { text: string; children: ReactNode }) {
  const words = useRef<HTMLParagraphElement>(null);
  useLayoutEffect(() => {
    if (text) enlarge(words.current!);
  }, [text]);
  return (
    <div className={styles.cover}>
      <div className={styles.box}>
        <p ref={words} className={styles.text}>
          {text}
        </p>
      </div>
      {children}
    </div>
  );
}

/** Finds the largest size at which all lines stay within the box and no word is broken. */
function enlarge(text: HTMLElement) {
  const box = text.parentElement!;
  const fits = (size: number) => {
    text.style.fontSize = w(size);
    const isWhole = text.scrollHeight <= text.clientHeight && text.scrollWidth <= text.clientWidth;
    return isWhole && text.clientHeight <= box.clientHeight;
  };
  text.style.overflowWrap = 'normal';
  let [size, tooLarge] = [SMALLEST, LARGEST + 1];
  while (tooLarge - size > 1) {
    const middle = (size + tooLarge) >> 1;
    if (fits(middle)) size = middle;
    else tooLarge = middle;
  }
  text.style.fontSize = w(size);
  text.style.overflowWrap = '';
}
