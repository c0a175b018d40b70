/*
 * Draws the focus mark at a pixel position, which reaches the stylesheet as the custom properties
 * `--x` and `--y`. The slider is added only if the settings have an exposure. A drag writes to the
 * settings, and the observer component reads the new exposure and hands it down as `value`, so the
 * slider needs no React state of its own.
 */
import { observer } from 'mobx-react-lite';
import { type CSSProperties, useEffect, useRef } from 'react';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { addDragListener } from '@/ui_kit/gestures/addDragListener';
import { Icon } from '@/ui_kit/images/Icon';
import type { CameraSettings } from './CameraSettings';
import styles from './FocusMark.module.css';

interface FocusMarkProps {
  settings: CameraSettings;
  positionPx: { x: number; y: number };
}

/** Marks the focus point. The exposure slider and the button that locks the exposure are next to the mark. */
export const FocusMark = observer(function FocusMark({ settings, positionPx }: FocusMarkProps) {
  const { isLocked, exposure, hasExposure, toggleLock } = settings;
  return (
    <div
      className={styles.focus}
      data-locked={isLocked}
      style={{ '--x': `${positionPx.x}px`, '--y': `${positionPx.y}px` } as CSSProperties}
      data-testid="focus_mark"
    >
      <svg className={styles.mark} viewBox="0 0 75 75" aria-hidden>
        <path d="M.75.75h73.5v73.5H.75zM37.5.75v6M37.5 74.25v-6M.75 37.5h6M74.25 37.5h-6" />
      </svg>
      <Pressable
        className={styles.lock}
        aria-pressed={isLocked}
        label={t('manualFocus')}
        onClick={toggleLock}
      >
        <Icon name={`assets/images/camera_focus_${isLocked ? 'locked' : 'open'}_16.svg`} width={20} />
      </Pressable>
      {hasExposure && <ExposureSlider settings={settings} value={exposure} />}
    </div>
  );
});

/** A vertical slider with a sun icon as its handle. Dragging the icon up makes the picture brighter. */
function ExposureSlider({ settings, value }: { settings: CameraSettings; value: number }) {
  const slider = useRef<HTMLDivElement>(null);
  // `settings` is the only dependency, so a changed `value` doesn't replace the listener in the
  // middle of a drag. For the same reason, `onStart` reads `settings.exposure`: a `value` captured
  // here would be outdated.
  useEffect(() => {
    const element = slider.current!;
    let startValue = 0;
    return addDragListener(element, {
      onStart: () => {
        startValue = settings.exposure;
        return true;
      },
      // `y` is the distance since the start of the drag, so it is applied to `startValue` and not
      // to the current exposure. It is negative above the starting point, hence the minus. On a
      // slider 100 pixels high, dragging up by 25 adds 0.5.
      onMove: ({ y }) => settings.setExposure(startValue - (2 * y) / element.clientHeight),
      onEnd: () => {},
    });
  }, [settings]);
  return (
    <div ref={slider} className={styles.exposure} data-slider style={{ '--value': value } as CSSProperties}>
      <Icon name="assets/images/camera_sun_20.svg" width={20} />
    </div>
  );
}
