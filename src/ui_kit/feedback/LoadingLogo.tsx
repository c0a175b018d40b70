/*
 * Draws the logo as an inline SVG whose strokes scale with the given size, and passes isStatic to
 * the stylesheet as a data attribute.
 */
import { w } from '../layout/units';
import styles from './LoadingLogo.module.css';

/** The app's logo, animated while something loads. */
export function LoadingLogo({ size = 25, isStatic = false }: { size?: number; isStatic?: boolean }) {
  // The light path is the upper right quarter of the circle: from its top, 24 - 15.5 = 8.5, to its
  // right edge, 25 + 15.5 = 40.5.
  return (
    <svg
      aria-hidden
      className={styles.logo}
      data-static={isStatic}
      style={{ width: w(size), height: w(size) }}
      viewBox="0 0 50 50"
      fill="none"
      strokeLinecap="round"
    >
      <g stroke="#2681ff" strokeWidth="6.5">
        <circle cx="25" cy="24" r="15.5" />
        <path d="M29.5 29.5l9 10" />
      </g>
      <path
        className={styles.light}
        d="M25 8.5A15.5 15.5 0 0 1 40.500 24"
        stroke="#fff"
        strokeOpacity=".85"
        strokeWidth="2.5"
      />
    </svg>
  );
}
