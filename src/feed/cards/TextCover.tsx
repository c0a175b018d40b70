import type { ReactNode } from 'react';
import { w } from '@/ui_kit/layout/units';
import { keepSignWithWord } from '@/ui_kit/richtext/keepSignWithWord';
import styles from './TextCover.module.css';
import { largestSize } from './textFit';

/** As the style sheet has it. */
const box = { width: 132, height: 138, lines: 5, lineHeight: 1.3 };
/** Longer texts fill a line of it, if not more. */
const SHORT = 16;

/** A post's words in place of a picture, as large as they fit. */
export function TextCover({ text, children }: { text: string; children: ReactNode }) {
  return (
    <div className={styles.cover}>
      <bdi
        className={styles.text}
        style={{ fontSize: w(largestSize(text, box, 32, 12)) }}
        data-short={text.length < SHORT}
      >
        {keepSignWithWord(text)}
      </bdi>
      {children}
    </div>
  );
}
