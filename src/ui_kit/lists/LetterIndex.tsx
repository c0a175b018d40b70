import { type PointerEvent, type RefObject, useRef } from 'react';
import { clamp } from '../gestures/clamp';
import { useHold } from '../gestures/useHold';
import styles from './LetterIndex.module.css';

interface LetterIndexProps {
  letters: readonly string[];
  /** The element that scrolls. Its sections have their letter in the attribute `data-letter`. */
  list: RefObject<HTMLElement | null>;
  className?: string;
}

/**
 * The alphabet beside a long list. Tapping a letter or sliding over the letters jumps to their sections. The
 * first letter jumps to the top, because a list can begin with other rows, such as the current choice.
 */
export function LetterIndex({ letters, list, className = '' }: LetterIndexProps) {
  const lastLetter = useRef<string>(undefined);
  const scrollToFinger = ({ currentTarget, clientY }: PointerEvent<HTMLElement>) => {
    const { top, height } = currentTarget.getBoundingClientRect();
    const index = Math.floor(((clientY - top) / height) * letters.length);
    const letter = letters[clamp(index, 0, letters.length - 1)];
    if (!list.current || letter === undefined || letter === lastLetter.current) return;
    lastLetter.current = letter;
    if (letter === letters[0]) list.current.scrollTop = 0;
    else scrollToLetter(list.current, letter);
  };
  const holdHandlers = useHold({
    onStart(event) {
      lastLetter.current = undefined;
      scrollToFinger(event);
    },
    onMove: scrollToFinger,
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

function scrollToLetter(list: HTMLElement, letter: string): void {
  const section = list.querySelector(`[data-letter="${CSS.escape(letter)}"]`);
  if (section) list.scrollTop += section.getBoundingClientRect().top - list.getBoundingClientRect().top;
}
