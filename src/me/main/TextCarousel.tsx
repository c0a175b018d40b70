/*
 * Rotates through the texts with a counter that a timer increases every three seconds. A single
 * text stays still and needs no timer.
 */
import { useEffect, useState } from 'react';
import styles from './TextCarousel.module.css';

const DURATION_MS = 3000;

/** Shows the texts one after the other. Each one slides in from below. */
export function TextCarousel({ texts }: { texts: readonly string[] }) {
  const [turn, setTurn] = useState(0);
  const shown = texts.filter(Boolean);
  const rotates = shown.length > 1;
  useEffect(() => {
    if (!rotates) return;
    const timer = setInterval(() => setTurn((last) => last + 1), DURATION_MS);
    return () => clearInterval(timer);
  }, [rotates]);
  // The counter keeps growing, and the remainder picks the text: with three texts, turn 5 shows
  // index 2, the last one. Without texts, the result is undefined and nothing is drawn.
  const textAt = (index: number) => shown[index % shown.length];
  // The keys follow the turn, so each new text gets a new element and its animation starts afresh.
  // The first text has no animation.
  return (
    <span className={styles.carousel}>
      {turn > 0 && (
        <span key={turn - 1} className={styles.last} aria-hidden>
          {textAt(turn - 1)}
        </span>
      )}
      <span key={turn} className={turn > 0 ? styles.next : undefined}>
        {textAt(turn)}
      </span>
    </span>
  );
}
