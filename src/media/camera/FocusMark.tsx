import { observer } from 'mobx-react-lite';
import { type CSSProperties, useEffect, useRef } from 'react';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { addDragListener } from '@/ui_kit/gestures/addDragListener';
import { Icon } from '@/ui_kit/images/Icon';
import type { CameraLook } from './CameraLook';
import styles from './FocusMark.module.css';

interface FocusMarkProps {
  look: CameraLook;
  /** In pixels. */
  place: { x: number; y: number };
}

/** Where the camera is told to look, and beside it how bright. */
export const FocusMark = observer(function FocusMark({ look, place }: FocusMarkProps) {
  const { isLocked, exposure, hasExposure, toggleLock } = look;
  return (
    <div
      className={styles.focus}
      data-locked={isLocked}
      style={{ '--x': `${place.x}px`, '--y': `${place.y}px` } as CSSProperties}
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
      {hasExposure && <Exposure look={look} value={exposure} />}
    </div>
  );
});

/** A sun on a line: up is brighter. */
function Exposure({ look, value }: { look: CameraLook; value: number }) {
  const line = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const element = line.current!;
    let from = 0;
    return addDragListener(element, {
      onStart: () => {
        from = look.exposure;
        return true;
      },
      onMove: ({ y }) => look.setExposure(from - (2 * y) / element.clientHeight),
      onEnd: () => {},
    });
  }, [look]);
  return (
    <div ref={line} className={styles.exposure} data-slider style={{ '--value': value } as CSSProperties}>
      <Icon name="assets/images/camera_sun_20.svg" width={20} />
    </div>
  );
}
