/** Shorter videos are discarded, because the user probably wanted to take a photo. */
const MIN_VIDEO_MS = 3000;

const loadEncoder = () => import('@/device/videos/encodeStream');

export interface VideoRecording {
  /** Resolves to undefined if the video is too short. */
  stop(): Promise<Blob | undefined>;
}

/** Loads the encoder in advance, so that the first recording starts without a delay. */
export const prepareToRecordVideo = () => void loadEncoder().catch(() => {});

/** Starts to record a camera's stream. Resolves when the encoder is running. */
export async function recordVideo(stream: MediaStream): Promise<VideoRecording> {
  const { encodeStream } = await loadEncoder();
  const encoding = await encodeStream(stream);
  const startedAt = performance.now();
  return {
    async stop() {
      if (performance.now() - startedAt >= MIN_VIDEO_MS) return encoding.finish();
      encoding.discard();
      return undefined;
    },
  };
}
