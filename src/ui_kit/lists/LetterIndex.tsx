import { type PointerEvent, useRef } from 'react';
import { clamp } from '../gestures/clamp';
import { useHold } from '../gestures/useHold';
import styles from './LetterIndex.module.css';

interface LetterIndexProps {
  letters: readonly string[];
  /** Called when the finger reaches another letter. */
  onLetter: (letter: string) => void;
  className?: string;
}

/** The alphabet beside a long list. Tapping a letter or sliding over the letters jumps to their sections. */
export function LetterIndex({ letters, onLetter, className = '' }: LetterIndexProps) {
  const lastLetter = useRef<string>(undefined);
  const reportLetter = ({ currentTarget, clientY }: PointerEvent<HTMLElement>) => {
    const { top, height } = currentTarget.getBoundingClientRect();
    const index = Math.floor(((clientY - top) / height) * letters.length);
    const letter = letters[clamp(index, 0, letters.length - 1)];
    if (letter === undefined || letter === lastLetter.current) return;
    lastLetter.current = letter;
    onLetter(letter);
  };
  const holdHandlers = useHold({
    onStart(event) {
      lastLetter.current = undefined;
      reportLetter(event);
    },
    onMove: reportLetter,
  });
  return (
    <div className={`${styles.letters} ${className}`} aria-hidden>
      <div className={styles.track} data-handles-drags {...holdHandlers}>
        {letters.map((letter) => (
          <span key={letter} className={styles.letter}>
            {letter}
          </span>
        ))}
      </div>
    </div>
  );
}

/** Scrolls a list to the element that has this letter in its `data-letter` attribute. */
export function scrollToLetter(list: HTMLElement | null, letter: string): void {
  const heading = list?.querySelector<HTMLElement>(`[data-letter="${CSS.escape(letter)}"]`);
  if (list && heading)
    list.scrollTop += heading.getBoundingClientRect().top - list.getBoundingClientRect().top;
}
