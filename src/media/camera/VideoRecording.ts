/** Shorter videos are discarded, because the user probably wanted to take a photo. */
const MIN_VIDEO_MS = 3000;

const loadEncoder = () => import('@/device/videos/encodeStream');

/** Loads the encoder in advance, so that the first recording starts without a delay. */
export const prepareToRecordVideo = () => void loadEncoder().catch(() => {});

/** Records a camera's stream as soon as the encoder is loaded. */
export class VideoRecording {
  hasStarted = false;
  private readonly encoding: ReturnType<VideoRecording['start']>;

  constructor(stream: MediaStream, onStartFailed: () => void) {
    this.encoding = this.start(stream);
    this.encoding.catch(onStartFailed);
  }

  /** Resolves to undefined if the video is too short. */
  async stop(): Promise<Blob | undefined> {
    const { encoder, startedAt } = await this.encoding;
    if (performance.now() - startedAt >= MIN_VIDEO_MS) return encoder.finish();
    encoder.discard();
    return undefined;
  }

  discard(): void {
    this.encoding.then(({ encoder }) => encoder.discard()).catch(() => {});
  }

  private async start(stream: MediaStream) {
    const { encodeStream } = await loadEncoder();
    const encoder = await encodeStream(stream);
    this.hasStarted = true;
    return { encoder, startedAt: performance.now() };
  }
}
