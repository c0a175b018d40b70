import { observer } from 'mobx-react-lite';
import { useRef } from 'react';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { useHold } from '@/ui_kit/gestures/useHold';
import type { CameraController } from './CameraController';
import styles from './ShutterButton.module.css';

/** A finger that moves up by this share of the screen while it records zooms in by one. */
const ZOOM_WAY = 14;

/** Tapped, it takes a photo; held, a video, and the finger on it zooms. */
export const ShutterButton = observer(function ShutterButton({ camera }: { camera: CameraController }) {
  const { shutter, look, stream, allowVideo, capture } = camera;
  const { pressed, recording } = shutter;
  const from = useRef({ y: 0, zoom: 1 });
  const finger = useHold({
    onStart: ({ clientY }) => {
      from.current = { y: clientY, zoom: look.zoom };
      shutter.press();
    },
    onMove: ({ clientY, currentTarget }) => {
      if (!recording) return;
      const { y, zoom } = from.current;
      const way = (y - clientY) / currentTarget.closest('[data-testid="camera"]')!.clientHeight;
      look.zoomTo(zoom * (1 + ZOOM_WAY * way));
    },
    // A finger that the phone takes away for something else has taken no photo. A video keeps what it has.
    onEnd: ({ type }) => (type === 'pointerup' || shutter.recording ? shutter.release() : shutter.reset()),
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
      // A key, or a screen reader.
      onClick={({ detail }) => detail === 0 && void capture()}
    >
      {recording && (
        <svg className={styles.ring} viewBox="0 0 82 82" aria-hidden>
          <circle cx="41" cy="41" r="39.5" pathLength="1" />
        </svg>
      )}
    </Pressable>
  );
});
