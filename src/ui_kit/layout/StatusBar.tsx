/*
 * Draws a simulated status bar from a clock and a fixed drawing of signal bars and battery. The
 * bar reads its tone from the shared `statusBarTones`, so as a MobX observer it renders again when
 * the winning request changes. The clock keeps its own state and ticks independently of the bar.
 */
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import styles from './StatusBar.module.css';
import { statusBarTones } from './statusBarTone';

/** A simulated status bar for desktop windows. Phones show their own. */
export const StatusBar = observer(function StatusBar() {
  return (
    <div className={styles.bar} data-tone={statusBarTones.current} aria-hidden>
      <Clock />
      {signalAndBattery}
    </div>
  );
});

const signalAndBattery = (
  // biome-ignore lint/a11y/noSvgWithoutTitle: the whole bar is hidden from screen readers
  <svg viewBox="0 0 62 12" fill="currentColor">
    <rect x="0" y="7.5" width="3" height="4" rx=".9" />
    <rect x="4.6" y="5.3" width="3" height="6.2" rx=".9" />
    <rect x="9.2" y="3" width="3" height="8.5" rx=".9" />
    <rect x="13.8" y=".6" width="3" height="10.9" rx=".9" />
    <path d="M29 2.2c2.4 0 4.6.9 6.3 2.5l1.1-1.2A10.7 10.7 0 0 0 29 .6c-2.9 0-5.5 1.1-7.4 2.9l1.1 1.2A9.1 9.1 0 0 1 29 2.2zm0 3.5c1.5 0 2.8.6 3.8 1.5l1.1-1.2A7.2 7.2 0 0 0 29 4.1c-1.9 0-3.6.7-4.9 1.9l1.1 1.2c1-.9 2.3-1.5 3.8-1.5zm0 3.4c-.7 0-1.2.3-1.7.7L29 11.6l1.7-1.8c-.5-.4-1-.7-1.7-.7z" />
    <rect x="41" y="1.1" width="17.6" height="9.8" rx="2.9" fill="none" stroke="currentColor" opacity=".42" />
    <rect x="42.5" y="2.6" width="12.2" height="6.8" rx="1.6" />
    <path d="M59.8 4.3v3.4c.7-.3 1.2-.9 1.2-1.7s-.5-1.4-1.2-1.7z" opacity=".45" />
  </svg>
);

function Clock() {
  const [now, setNow] = useState(() => new Date());
  useEffect(() => {
    // Waits until the next full minute: 45 seconds into a minute, the remainder is 45,000, so the
    // timer runs for 15,000 ms. Each tick stores a new date, which reruns this effect and measures
    // the next wait afresh, so delays don't add up.
    const timer = setTimeout(() => setNow(new Date()), 60_000 - (now.getTime() % 60_000));
    return () => clearTimeout(timer);
  }, [now]);
  return (
    <span>
      {now.getHours()}:{String(now.getMinutes()).padStart(2, '0')}
    </span>
  );
}
