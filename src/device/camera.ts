export type Lens = 'back' | 'front';
export type Flash = 'off' | 'auto' | 'always' | 'torch';

interface Range {
  min: number;
  max: number;
}

/** What a camera lets the app set. A computer's lets hardly anything, a phone's most of it. */
export interface CameraAbilities {
  zoom?: Range;
  exposure?: Range;
  focuses: boolean;
  flashes: readonly Flash[];
}

/** The standard has them, the types don't. */
interface CameraSettings {
  zoom?: number;
  exposureCompensation?: number;
  torch?: boolean;
  focusMode?: 'continuous' | 'manual' | 'single-shot';
  exposureMode?: 'continuous' | 'manual';
  pointsOfInterest?: { x: number; y: number }[];
}

/** The phone's cameras. Each stream is stopped by whoever opened it. */
export const camera = {
  /** Fails with a NotFoundError where there is none. */
  async open(lens: Lens, { sound = false, height = 1080 } = {}): Promise<MediaStream> {
    const facingMode = lens === 'back' ? 'environment' : 'user';
    // As the camera takes it: to fit these exactly, browsers would cut an upright picture to a square.
    const video = {
      facingMode,
      width: { ideal: (height * 16) / 9 },
      height: { ideal: height },
      ...{ resizeMode: 'none' },
    };
    try {
      return await navigator.mediaDevices.getUserMedia({ audio: sound, video });
    } catch (error) {
      if (!sound || (error as DOMException).name === 'NotAllowedError') throw error;
      // Whoever is on the phone has no microphone to spare, but can take a photo.
      return navigator.mediaDevices.getUserMedia({ video });
    }
  },

  /** Resolves when the phone takes the camera away, as for another app, or its microphone, as with a headset. */
  lost(stream: MediaStream): Promise<void> {
    return new Promise((resolve) => {
      for (const track of stream.getTracks())
        track.addEventListener('ended', () => resolve(), { once: true });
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

  async abilities(stream: MediaStream): Promise<CameraAbilities> {
    const track = stream.getVideoTracks()[0]!;
    const { zoom, exposureCompensation, torch, focusMode } = track.getCapabilities() as {
      [Name in 'zoom' | 'exposureCompensation']?: Range;
    } & { torch?: boolean; focusMode?: string[] };
    const photo = await new ImageCapture(track).getPhotoCapabilities().catch(() => undefined);
    const lights = photo?.fillLightMode ?? [];
    const flashes: Flash[] = ['off'];
    if (lights.includes('auto')) flashes.push('auto');
    if (lights.includes('flash')) flashes.push('always');
    if (torch) flashes.push('torch');
    return { zoom, exposure: exposureCompensation, focuses: !!focusMode?.includes('continuous'), flashes };
  },

  /** What the camera can't do it leaves alone. */
  async set(stream: MediaStream, settings: CameraSettings): Promise<void> {
    const advanced = [settings as MediaTrackConstraintSet];
    await stream
      .getVideoTracks()[0]!
      .applyConstraints({ advanced })
      .catch(() => {});
  },

  /** As large and sharp as the camera can; the flash lights it where asked for. */
  async takePhoto(stream: MediaStream, flash: Flash): Promise<Blob> {
    const fillLightMode = flash === 'always' ? 'flash' : flash === 'auto' ? 'auto' : undefined;
    const capture = new ImageCapture(stream.getVideoTracks()[0]!);
    return capture.takePhoto(fillLightMode && { fillLightMode }).catch(() => this.takePicture(stream));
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
