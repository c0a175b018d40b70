import { type PointerEvent, useRef } from 'react';
import { useHold } from '../gestures/useHold';
import styles from './LetterIndex.module.css';

interface LetterIndexProps {
  letters: readonly string[];
  /** The finger has come to another letter. */
  onLetter: (letter: string) => void;
  className?: string;
}

/** The letters beside a long list: it follows the finger that moves over them. */
export function LetterIndex({ letters, onLetter, className = '' }: LetterIndexProps) {
  const last = useRef<string>(undefined);
  const follow = ({ currentTarget, clientY }: PointerEvent<HTMLElement>) => {
    const { top, height } = currentTarget.getBoundingClientRect();
    const place = Math.floor(((clientY - top) / height) * letters.length);
    const letter = letters[Math.min(Math.max(place, 0), letters.length - 1)];
    if (letter === undefined || letter === last.current) return;
    last.current = letter;
    onLetter(letter);
  };
  const finger = useHold({
    begins(event) {
      last.current = undefined;
      follow(event);
    },
    moves: follow,
  });
  return (
    <div className={`${styles.letters} ${className}`} aria-hidden>
      <div className={styles.track} data-keeps-drags {...finger}>
        {letters.map((letter) => (
          <span key={letter} className={styles.letter}>
            {letter}
          </span>
        ))}
      </div>
    </div>
  );
}

/** Brings the part of a list that begins with a letter to its top: an element in it is marked with `data-letter`. */
export function scrollToLetter(list: HTMLElement | null, letter: string): void {
  const heading = list?.querySelector<HTMLElement>(`[data-letter="${CSS.escape(letter)}"]`);
  if (list && heading)
    list.scrollTop += heading.getBoundingClientRect().top - list.getBoundingClientRect().top;
}
