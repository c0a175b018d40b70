import { observer } from 'mobx-react-lite';
import { useEffect, useRef } from 'react';
import { t } from '@/app/texts/texts';
import { addLongPressListener } from '@/ui_kit/gestures/addLongPressListener';
import { addPinchListener } from '@/ui_kit/gestures/addPinchListener';
import { addTapListener } from '@/ui_kit/gestures/addTapListener';
import type { CameraController } from './CameraController';
import styles from './CameraView.module.css';
import { FocusMark } from './FocusMark';

/** What the camera sees. A tap looks at a spot, a longer one keeps its light, two turn to the other lens. */
export const CameraView = observer(function CameraView({ camera }: { camera: CameraController }) {
  const { stream, lens, isMirrored, look, switchLens } = camera;
  const view = useRef<HTMLVideoElement>(null);
  const box = useRef<HTMLDivElement>(null);

  useEffect(() => {
    view.current!.srcObject = stream ?? null;
  }, [stream]);
  useEffect(
    () =>
      addPinchListener(box.current!, {
        onMove: ({ factor }) => look.zoomTo(look.zoom * factor),
        handlesWheel: true,
      }),
    [look],
  );
  useEffect(() => {
    const surface = box.current!;
    const focus = (clientX: number, clientY: number) =>
      look.focusAt(spotIn(view.current!, clientX, clientY, isMirrored));
    const stopTaps = addTapListener(surface, {
      onTap: ({ clientX, clientY }) => focus(clientX, clientY),
      onDoubleTap: () => void switchLens(),
    });
    const stopHolds = addLongPressListener(surface, ({ x, y }) => {
      focus(x, y);
      look.toggleLock();
    });
    return () => {
      stopTaps();
      stopHolds();
    };
  }, [look, isMirrored, switchLens]);

  return (
    <div className={styles.box}>
      <div ref={box} className={styles.box}>
        <video
          ref={view}
          className={styles.view}
          data-mirrored={isMirrored}
          aria-label={t('lensPreview', { x: t(lens === 'back' ? 'lensBack' : 'lensFront') })}
          autoPlay
          muted
          playsInline
        />
      </div>
      {look.focus && <FocusMark look={look} place={placeOf(view.current!, look.focus, isMirrored)} />}
    </div>
  );
});

/** How the video lies on the screen, which it covers: parts of it are cut off. */
function layOut({ clientWidth, clientHeight, videoWidth, videoHeight }: HTMLVideoElement) {
  const scale = Math.max(clientWidth / videoWidth, clientHeight / videoHeight);
  const [width, height] = [videoWidth * scale, videoHeight * scale];
  return { left: (clientWidth - width) / 2, top: (clientHeight - height) / 2, width, height };
}

function spotIn(view: HTMLVideoElement, clientX: number, clientY: number, isMirrored: boolean) {
  const box = view.getBoundingClientRect();
  const { left, top, width, height } = layOut(view);
  const x = (clientX - box.left - left) / width;
  return { x: isMirrored ? 1 - x : x, y: (clientY - box.top - top) / height };
}

/** In pixels from the upper left corner. */
function placeOf(view: HTMLVideoElement, spot: { x: number; y: number }, isMirrored: boolean) {
  const { left, top, width, height } = layOut(view);
  return { x: left + (isMirrored ? 1 - spot.x : spot.x) * width, y: top + spot.y * height };
}
