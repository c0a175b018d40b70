/** Firefox doesn't support ImageCapture. */
export const hasImageCapture = 'ImageCapture' in globalThis;
/** Firefox doesn't support MediaStreamTrackProcessor, and Safari supports it only in workers. */
export const hasTrackProcessor = 'MediaStreamTrackProcessor' in globalThis;

interface FrameReader {
  /** Resolves to an object without a value when the camera has stopped. */
  read(): Promise<{ value?: VideoFrame | ImageBitmap }>;
  cancel(): Promise<void>;
}

/** Reads a camera's video frame by frame. A reader that is slower than the camera skips frames. */
export function readFrames(stream: MediaStream): FrameReader {
  if (!hasTrackProcessor) return readFromVideoElement(stream);
  const track = stream.getVideoTracks()[0]!;
  return new MediaStreamTrackProcessor({ track, maxBufferSize: 1 }).readable.getReader();
}

export async function grabFrame(stream: MediaStream): Promise<ImageBitmap> {
  if (hasImageCapture) return new ImageCapture(stream.getVideoTracks()[0]!).grabFrame();
  const frames = readFromVideoElement(stream);
  try {
    const { value } = await frames.read();
    if (!value) throw new DOMException('The camera has stopped', 'InvalidStateError');
    return value;
  } finally {
    await frames.cancel();
  }
}

function readFromVideoElement(stream: MediaStream) {
  const video = document.createElement('video');
  video.muted = true;
  // Without `playsInline`, iPhones show the video in full screen.
  video.playsInline = true;
  video.srcObject = stream;
  return {
    async read(): Promise<{ value?: ImageBitmap }> {
      if (!stream.active) return {};
      await video.play();
      return { value: await createImageBitmap(video) };
    },
    async cancel() {
      video.srcObject = null;
    },
  };
}

/** Chromium supports `MediaStreamTrackProcessor`, but TypeScript's types don't include it. */
declare const MediaStreamTrackProcessor: new (options: {
  track: MediaStreamTrack;
  maxBufferSize: number;
}) => { readable: ReadableStream<VideoFrame> };
