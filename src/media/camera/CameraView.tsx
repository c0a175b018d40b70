import { observer } from 'mobx-react-lite';
import { useEffect, useRef } from 'react';
import { t } from '@/app/texts/texts';
import { addLongPressListener } from '@/ui_kit/gestures/addLongPressListener';
import { addPinchListener } from '@/ui_kit/gestures/addPinchListener';
import { addTapListener } from '@/ui_kit/gestures/addTapListener';
import type { CameraController } from './CameraController';
import type { VideoPoint } from './CameraSettings';
import styles from './CameraView.module.css';
import { FocusMark } from './FocusMark';

/**
 * The camera's live picture. A tap sets the focus, a long press also locks the exposure, and a double tap
 * switches the lens.
 */
export const CameraView = observer(function CameraView({ camera }: { camera: CameraController }) {
  const { stream, lens, isMirrored, settings, switchLens } = camera;
  const video = useRef<HTMLVideoElement>(null);
  const surface = useRef<HTMLDivElement>(null);

  useEffect(() => {
    video.current!.srcObject = stream ?? null;
  }, [stream]);
  useEffect(
    () =>
      addPinchListener(surface.current!, {
        onMove: ({ factor }) => settings.zoomTo(settings.zoom * factor),
        handlesWheel: true,
      }),
    [settings],
  );
  useEffect(() => {
    const focus = (clientX: number, clientY: number) =>
      settings.focusAt(toVideoPoint(video.current!, clientX, clientY, isMirrored));
    const stopTaps = addTapListener(surface.current!, {
      onTap: ({ clientX, clientY }) => focus(clientX, clientY),
      onDoubleTap: () => void switchLens(),
    });
    const stopLongPresses = addLongPressListener(surface.current!, {
      onLongPress: ({ x, y }) => {
        focus(x, y);
        settings.toggleLock();
      },
    });
    return () => {
      stopTaps();
      stopLongPresses();
    };
  }, [settings, isMirrored, switchLens]);

  return (
    <div className={styles.box}>
      {/* The focus mark isn't part of this surface, so that taps on its buttons don't move the focus. */}
      <div ref={surface} className={styles.box}>
        <video
          ref={video}
          className={styles.view}
          data-mirrored={isMirrored}
          aria-label={t('lensPreview', { x: t(lens === 'back' ? 'lensBack' : 'lensFront') })}
          autoPlay
          muted
          playsInline
        />
      </div>
      {settings.focus && (
        <FocusMark
          settings={settings}
          positionPx={toScreenPoint(video.current!, settings.focus, isMirrored)}
        />
      )}
    </div>
  );
});

/** Returns the bounds of the whole video, including the parts that `object-fit: cover` cuts off. */
function videoBounds({ clientWidth, clientHeight, videoWidth, videoHeight }: HTMLVideoElement) {
  const scale = Math.max(clientWidth / videoWidth, clientHeight / videoHeight);
  const width = videoWidth * scale;
  const height = videoHeight * scale;
  return { left: (clientWidth - width) / 2, top: (clientHeight - height) / 2, width, height };
}

function toVideoPoint(
  video: HTMLVideoElement,
  clientX: number,
  clientY: number,
  isMirrored: boolean,
): VideoPoint {
  const box = video.getBoundingClientRect();
  const { left, top, width, height } = videoBounds(video);
  const x = (clientX - box.left - left) / width;
  return { x: isMirrored ? 1 - x : x, y: (clientY - box.top - top) / height };
}

/** Returns the position in pixels from the element's top left corner. */
function toScreenPoint(video: HTMLVideoElement, point: VideoPoint, isMirrored: boolean) {
  const { left, top, width, height } = videoBounds(video);
  const x = isMirrored ? 1 - point.x : point.x;
  return { x: left + x * width, y: top + point.y * height };
}
