import { observer } from 'mobx-react-lite';
import { useRef } from 'react';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { useHold } from '@/ui_kit/gestures/useHold';
import type { CameraController } from './CameraController';
import { MAX_VIDEO_MS } from './Shutter';
import styles from './ShutterButton.module.css';

/** How much the zoom increases if the finger moves up by the screen's whole height. */
const ZOOM_PER_SCREEN = 14;

/**
 * A tap takes a photo, and holding the button records a video. Moving the finger up while recording zooms in.
 */
export const ShutterButton = observer(function ShutterButton({ camera }: { camera: CameraController }) {
  const { shutter, settings, stream, allowVideo, takePhoto } = camera;
  const { isPressed, isRecording } = shutter;
  const start = useRef({ y: 0, zoom: 1 });
  const holdHandlers = useHold({
    onStart: ({ clientY }) => {
      start.current = { y: clientY, zoom: settings.zoom };
      shutter.press();
    },
    onMove: ({ clientY, currentTarget }) => {
      if (!isRecording) return;
      const { y, zoom } = start.current;
      const screenHeight = currentTarget.closest('[data-testid="camera"]')!.clientHeight;
      settings.zoomTo(zoom * (1 + (ZOOM_PER_SCREEN * (y - clientY)) / screenHeight));
    },
    onEnd: ({ type }) => {
      // If the browser cancels the touch, keep the recorded video, but don't take a photo.
      if (type === 'pointerup' || shutter.isRecording) shutter.release();
      else shutter.reset();
    },
  });
  return (
    <Pressable
      press="none"
      className={styles.shutter}
      label={t(isRecording ? 'stopRecording' : 'takePhoto')}
      title={allowVideo ? t('recordVideo') : undefined}
      disabled={!stream}
      data-pressed={isPressed}
      data-testid="shutter"
      {...holdHandlers}
      onContextMenu={(event) => event.preventDefault()}
      onClick={({ detail }) => {
        // Keyboards and screen readers send clicks whose `detail` is 0. Taps are handled by `useHold`.
        if (detail === 0) void takePhoto();
      }}
    >
      {isRecording && (
        <svg className={styles.ring} viewBox="0 0 82 82" aria-hidden>
          <circle
            cx="41"
            cy="41"
            r="39.5"
            pathLength="1"
            style={{ animationDuration: `${MAX_VIDEO_MS}ms` }}
          />
        </svg>
      )}
    </Pressable>
  );
});
