import { observer } from 'mobx-react-lite';
import { type KeyboardEvent, useEffect, useRef } from 'react';
import { t } from '@/app/texts/texts';
import { prepareToRecord } from '@/device/voice/recordVoice';
import { useHold } from '@/ui_kit/gestures/useHold';
import { AppImage } from '@/ui_kit/images/AppImage';
import { pixelsPerUnit } from '@/ui_kit/layout/units';
import styles from './HoldToTalk.module.css';
import type { VoiceInput } from './VoiceInput';

/** In place of the text field: the button that listens as long as it is held. */
export const HoldToTalk = observer(function HoldToTalk({ voice }: { voice: VoiceInput }) {
  const start = useRef(0);
  useEffect(prepareToRecord, []);
  useEffect(() => () => void voice.interrupt(), [voice]);
  const isKey = ({ key }: KeyboardEvent) => key === ' ' || key === 'Enter';
  const finger = useHold({
    begins: ({ clientY }) => {
      start.current = clientY;
      void voice.hold();
    },
    moves: ({ clientY, currentTarget }) =>
      voice.slide(Math.abs(start.current - clientY) / pixelsPerUnit(currentTarget)),
    ends: ({ type }) => void (type === 'pointerup' ? voice.release() : voice.interrupt()),
  });
  return (
    <>
      <button
        type="button"
        className={styles.button}
        data-testid="hold_to_talk"
        {...finger}
        onContextMenu={(event) => event.preventDefault()}
        onKeyDown={(event) => isKey(event) && !event.repeat && void voice.hold()}
        onKeyUp={(event) => isKey(event) && void voice.release()}
      >
        {t('holdToTalk')}
      </button>
      {voice.isRecording && <Talking voice={voice} />}
    </>
  );
});

/** Over the lower part of the chat while somebody speaks. */
const Talking = observer(function Talking({ voice }: { voice: VoiceInput }) {
  const { willCancel, seconds } = voice;
  const size = willCancel ? 53 : 41;
  return (
    <div className={styles.talking} data-cancel={willCancel} data-testid="voice_recording">
      <span role="status">{t(willCancel ? 'releaseToCancel' : 'releaseToSend')}</span>
      <AppImage
        source="asset"
        path={`assets/images/voice_cancel_${size}.svg`}
        width={size}
        className={styles.sign}
      />
      <div className={styles.pill}>
        <span />
        <AppImage
          source="asset"
          path={`assets/source/voice_recording_${willCancel ? 'red' : 'blue'}.gif`}
          width={71}
          height={22}
          fit="contain"
        />
        <span className={styles.time}>{`${seconds}''`}</span>
      </div>
    </div>
  );
});
