/** Somebody speaks, and the phone listens. */
export interface VoiceRecording {
  /** Resolves when the phone has taken the microphone away. */
  readonly interrupted: Promise<void>;
  /** All that was said, as a sound file. */
  stop(): Promise<Blob>;
  discard(): void;
}

const loadEncoder = () => import('./encodeVoice');

/** The first recording then begins as fast as any other. */
export const prepareToRecord = () => void loadEncoder().catch(() => {});

/** Fails where there is no microphone, or another app has it. */
export async function recordVoice(): Promise<VoiceRecording> {
  // Before the microphone: it would stay open when this fails.
  const { encodeVoice } = await loadEncoder();
  const stream = await navigator.mediaDevices.getUserMedia({ audio: true });
  const [track] = stream.getAudioTracks();
  const release = () => track!.stop();
  try {
    const encoding = await encodeVoice(track!);
    return {
      interrupted: new Promise((resolve) =>
        track!.addEventListener('ended', () => resolve(), { once: true }),
      ),
      stop: () => encoding.finish().finally(release),
      discard() {
        release();
        encoding.discard();
      },
    };
  } catch (error) {
    release();
    throw error;
  }
}
