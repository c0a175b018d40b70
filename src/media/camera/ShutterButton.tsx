import { observer } from 'mobx-react-lite';
import { useRef } from 'react';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { useHold } from '@/ui_kit/gestures/useHold';
import type { CameraController } from './CameraController';
import styles from './ShutterButton.module.css';

/**
 * While recording, moving the finger up by the screen's whole height would increase the zoom by this factor.
 */
const ZOOM_PER_SCREEN = 14;

/** A tap takes a photo, and holding the button records a video. Moving the finger up meanwhile zooms in. */
export const ShutterButton = observer(function ShutterButton({ camera }: { camera: CameraController }) {
  const { shutter, settings, stream, allowVideo, takePhoto } = camera;
  const { isPressed: pressed, isRecording: recording } = shutter;
  const from = useRef({ y: 0, zoom: 1 });
  const finger = useHold({
    onStart: ({ clientY }) => {
      from.current = { y: clientY, zoom: settings.zoom };
      shutter.press();
    },
    onMove: ({ clientY, currentTarget }) => {
      if (!recording) return;
      const { y, zoom } = from.current;
      const way = (y - clientY) / currentTarget.closest('[data-testid="camera"]')!.clientHeight;
      settings.zoomTo(zoom * (1 + ZOOM_PER_SCREEN * way));
    },
    // If the browser cancels the touch, the button takes no photo. A recording ends and is kept.
    onEnd: ({ type }) => (type === 'pointerup' || shutter.isRecording ? shutter.release() : shutter.reset()),
  });
  return (
    <Pressable
      press="none"
      className={styles.shutter}
      label={t(recording ? 'stopRecording' : 'takePhoto')}
      title={allowVideo ? t('recordVideo') : undefined}
      disabled={!stream}
      data-pressed={pressed}
      data-testid="shutter"
      {...finger}
      onContextMenu={(event) => event.preventDefault()}
      // Clicks by keyboard or screen reader have the detail 0. Taps are handled by `useHold`.
      onClick={({ detail }) => detail === 0 && void takePhoto()}
    >
      {recording && (
        <svg className={styles.ring} viewBox="0 0 82 82" aria-hidden>
          <circle cx="41" cy="41" r="39.5" pathLength="1" />
        </svg>
      )}
    </Pressable>
  );
});
