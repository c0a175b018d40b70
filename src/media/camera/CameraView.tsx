import { observer } from 'mobx-react-lite';
import { useEffect, useRef } from 'react';
import { t } from '@/app/texts/texts';
import { followPinch } from '@/ui_kit/gestures/followPinch';
import type { CameraController } from './CameraController';
import styles from './CameraView.module.css';
import { FocusMark } from './FocusMark';

const DOUBLE_TAP_MS = 300;
const HOLD_MS = 500;
/** In pixels: a finger that moves further doesn't mean the spot below it. */
const TREMBLE = 10;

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
      followPinch(box.current!, { moves: ({ factor }) => look.zoomTo(look.zoom * factor), takesWheel: true }),
    [look],
  );
  useEffect(
    () =>
      followTaps(box.current!, {
        tap: ({ clientX, clientY }) => look.focusAt(spotIn(view.current!, clientX, clientY, isMirrored)),
        doubleTap: () => void switchLens(),
        hold: look.toggleLock,
      }),
    [look, isMirrored, switchLens],
  );

  return (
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

interface TapHandlers {
  tap(event: PointerEvent): void;
  doubleTap(): void;
  /** The finger stays where it tapped. */
  hold(): void;
}

function followTaps(element: HTMLElement, { tap, doubleTap, hold }: TapHandlers): () => void {
  const listening = new AbortController();
  const { signal } = listening;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let down: PointerEvent | undefined;
  let last = 0;
  const isStill = (event: PointerEvent) =>
    down !== undefined && Math.hypot(event.clientX - down.clientX, event.clientY - down.clientY) < TREMBLE;
  const drop = () => {
    clearTimeout(timer);
    down = undefined;
  };
  element.addEventListener(
    'pointerdown',
    (event) => {
      drop();
      if (!event.isPrimary || (event.target as Element).closest('button, [data-slider]')) return;
      down = event;
      timer = setTimeout(() => {
        tap(event);
        hold();
        drop();
      }, HOLD_MS);
    },
    { signal },
  );
  element.addEventListener('pointermove', (event) => !isStill(event) && drop(), { signal });
  element.addEventListener('pointercancel', drop, { signal });
  element.addEventListener(
    'pointerup',
    (event) => {
      if (isStill(event)) {
        if (event.timeStamp - last < DOUBLE_TAP_MS) doubleTap();
        else tap(event);
        last = event.timeStamp;
      }
      drop();
    },
    { signal },
  );
  return () => {
    drop();
    listening.abort();
  };
}
