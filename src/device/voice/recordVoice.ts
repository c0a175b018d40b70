export interface VoiceRecording {
  /** Resolves when the recording loses the microphone, for example because of a phone call. */
  readonly interrupted: Promise<void>;
  /** Ends the recording. Resolves to the recorded audio file. */
  stop(): Promise<Blob>;
  discard(): void;
}

const loadEncoder = () => import('./encodeVoice');

/** Loads the encoder in advance, so that the first recording starts without delay. */
export const prepareToRecord = () => void loadEncoder().catch(() => {});

/** Starts to record. Rejects if there is no microphone, or if another app is using it. */
export async function recordVoice(): Promise<VoiceRecording> {
  // Load the encoder before opening the microphone. Otherwise, the microphone would stay open if the encoder
  // failed to load.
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
