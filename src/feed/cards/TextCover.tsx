import type { ReactNode } from 'react';
import { w } from '@/ui_kit/layout/units';
import { keepSignWithWord } from '@/ui_kit/richtext/keepSignWithWord';
import styles from './TextCover.module.css';
import { fitFontSize } from './textFit';

/** The size of `.text` in the style sheet, in units of 1/375 of the screen width. */
const TEXT_BOX = { width: 132, height: 138, maxLines: 5, lineHeight: 1.3 };
const FONT_SIZES = { largest: 32, smallest: 12 };
/** Text that is shorter than this may not fill a line, so it is centered. */
const MIN_FULL_LINE_LENGTH = 16;

/** Shows a post's text in place of a picture, in the largest font size that fits. */
export function TextCover({ text, children }: { text: string; children: ReactNode }) {
  return (
    <div className={styles.cover}>
      <bdi
        className={styles.text}
        style={{ fontSize: w(fitFontSize(text, TEXT_BOX, FONT_SIZES)) }}
        data-short={text.length < MIN_FULL_LINE_LENGTH}
      >
        {keepSignWithWord(text)}
      </bdi>
      {children}
    </div>
  );
}
