import { observer } from 'mobx-react-lite';
import { type KeyboardEvent, useEffect, useRef } from 'react';
import { t } from '@/app/texts/texts';
import { prepareToRecord } from '@/device/voice/recordVoice';
import { useHold } from '@/ui_kit/gestures/useHold';
import { AppImage } from '@/ui_kit/images/AppImage';
import { pixelsPerUnit } from '@/ui_kit/layout/units';
import styles from './HoldToTalk.module.css';
import type { VoiceInput } from './VoiceInput';

/** The button that replaces the text field in voice mode. It records while it is held. */
export const HoldToTalk = observer(function HoldToTalk({ voice }: { voice: VoiceInput }) {
  const pressedAtY = useRef(0);
  useEffect(prepareToRecord, []);
  useEffect(() => () => void voice.interrupt(), [voice]);
  const holdHandlers = useHold({
    onStart: ({ clientY }) => {
      pressedAtY.current = clientY;
      void voice.hold();
    },
    onMove: ({ clientY, currentTarget }) =>
      voice.slide(Math.abs(pressedAtY.current - clientY) / pixelsPerUnit(currentTarget)),
    onEnd: ({ type }) => void (type === 'pointerup' ? voice.release() : voice.interrupt()),
  });
  return (
    <>
      <button
        type="button"
        className={styles.button}
        data-testid="hold_to_talk"
        {...holdHandlers}
        onContextMenu={(event) => event.preventDefault()}
        onKeyDown={(event) => {
          if (isButtonKey(event) && !event.repeat) void voice.hold();
        }}
        onKeyUp={(event) => {
          if (isButtonKey(event)) void voice.release();
        }}
        // Only a focused button is notified when the key is released.
        onBlur={() => void voice.interrupt()}
      >
        {t('holdToTalk')}
      </button>
      {voice.isRecording && <RecordingOverlay voice={voice} />}
    </>
  );
});

const isButtonKey = ({ key }: KeyboardEvent) => key === ' ' || key === 'Enter';

/** Covers the lower part of the chat while the user records. */
const RecordingOverlay = observer(function RecordingOverlay({ voice }: { voice: VoiceInput }) {
  const { willCancel, elapsedSeconds } = voice;
  // There is one icon file for each size.
  const iconSize = willCancel ? 53 : 41;
  return (
    <div className={styles.overlay} data-cancel={willCancel} data-testid="voice_recording">
      <span role="status">{t(willCancel ? 'releaseToCancel' : 'releaseToSend')}</span>
      <AppImage
        source="asset"
        path={`assets/images/voice_cancel_${iconSize}.svg`}
        width={iconSize}
        className={styles.icon}
      />
      <div className={styles.pill}>
        {/* As wide as the time on the other side, so that the animation is centered. */}
        <span />
        <AppImage
          source="asset"
          path={`assets/source/voice_recording_${willCancel ? 'red' : 'blue'}.gif`}
          width={71}
          height={22}
          fit="contain"
        />
        <span className={styles.time}>{`${elapsedSeconds}''`}</span>
      </div>
    </div>
  );
});
