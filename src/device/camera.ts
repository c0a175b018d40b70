export type Lens = 'back' | 'front';

/** The phone's cameras. Each stream is stopped by whoever opened it. */
export const camera = {
  /** Fails with a NotFoundError where there is none. */
  open(lens: Lens): Promise<MediaStream> {
    const facingMode = lens === 'back' ? 'environment' : 'user';
    return navigator.mediaDevices.getUserMedia({
      video: { facingMode, width: { ideal: 1920 }, height: { ideal: 1080 } },
    });
  },

  /** Whether the phone looks both ways. Only then is there anything to switch. */
  async hasBothLenses(): Promise<boolean> {
    const devices = await navigator.mediaDevices.enumerateDevices();
    const cameras = devices.filter((device) => device.kind === 'videoinput') as InputDeviceInfo[];
    return new Set(cameras.map((device) => device.getCapabilities().facingMode?.[0])).size > 1;
  },

  /** A computer's camera doesn't say where it looks: at the user. */
  facesUser(stream: MediaStream): boolean {
    return stream.getVideoTracks()[0]!.getSettings().facingMode !== 'environment';
  },

  /** What the camera sees just now. */
  async takePicture(stream: MediaStream): Promise<Blob> {
    const frame = await new ImageCapture(stream.getVideoTracks()[0]!).grabFrame();
    const canvas = new OffscreenCanvas(frame.width, frame.height);
    canvas.getContext('2d')!.drawImage(frame, 0, 0);
    return canvas.convertToBlob({ type: 'image/jpeg', quality: 0.92 });
  },

  /** Picture by picture, as long as the stream runs. Whoever is slower than the camera gets the newest. */
  frames(stream: MediaStream): ReadableStreamDefaultReader<VideoFrame> {
    const track = stream.getVideoTracks()[0]!;
    return new MediaStreamTrackProcessor({ track, maxBufferSize: 1 }).readable.getReader();
  },

  stop(stream: MediaStream): void {
    for (const track of stream.getTracks()) track.stop();
  },
};

/** Chromium has it, the types don't. */
declare const MediaStreamTrackProcessor: new (options: {
  track: MediaStreamTrack;
  maxBufferSize: number;
}) => { readable: ReadableStream<VideoFrame> };
