import { grabFrame, hasImageCapture, hasTrackProcessor, readFrames } from './cameraFrames';

export type Lens = 'back' | 'front';
export type Flash = 'off' | 'auto' | 'always' | 'torch';

interface Range {
  min: number;
  max: number;
}

/** The settings that a camera supports. Phones support most of them, webcams hardly any. */
export interface CameraAbilities {
  zoom?: Range;
  exposure?: Range;
  canFocus: boolean;
  flashes: readonly Flash[];
}

/** Standard capabilities that are missing in TypeScript's types. */
interface CameraCapabilities extends MediaTrackCapabilities {
  zoom?: Range;
  exposureCompensation?: Range;
  torch?: boolean;
  focusMode?: string[];
}

/** Standard constraints that are missing in TypeScript's types. */
export interface CameraConstraints {
  zoom?: number;
  exposureCompensation?: number;
  torch?: boolean;
  focusMode?: 'continuous' | 'manual' | 'single-shot';
  exposureMode?: 'continuous' | 'manual';
  pointsOfInterest?: { x: number; y: number }[];
}

/** The `fillLightMode` for each setting that fires the flash. With "torch", the light is already on. */
const fillLightModes: Partial<Record<Flash, FillLightMode>> = { always: 'flash', auto: 'auto' };

/** The phone's cameras. Callers must `stop` the streams that they `open`. */
export const camera = {
  /** The recorder needs a MediaStreamTrackProcessor to read every frame. */
  canRecord: hasTrackProcessor,

  /** Rejects with a NotFoundError if there is no camera. */
  async open(lens: Lens, { sound = false, height = 1080 } = {}): Promise<MediaStream> {
    const facingMode = lens === 'back' ? 'environment' : 'user';
    const video: MediaTrackConstraints & { resizeMode: string } = {
      facingMode,
      width: { ideal: (height * 16) / 9 },
      height: { ideal: height },
      // Use the camera's own format. Otherwise browsers would crop portrait pictures to match this size
      // exactly.
      resizeMode: 'none',
    };
    try {
      return await navigator.mediaDevices.getUserMedia({ audio: sound, video });
    } catch (error) {
      if (!sound || (error as DOMException).name === 'NotAllowedError') throw error;
      // The microphone may be in use, for example by a call. Try to open the camera without sound.
      return navigator.mediaDevices.getUserMedia({ video });
    }
  },

  /**
   * Resolves when the camera or microphone stops working, for example because another app uses it or a
   * headset is unplugged.
   */
  untilLost(stream: MediaStream): Promise<void> {
    return new Promise((resolve) => {
      for (const track of stream.getTracks())
        track.addEventListener('ended', () => resolve(), { once: true });
    });
  },

  /** Whether there are a front and a back camera to switch between. */
  async hasBothLenses(): Promise<boolean> {
    const devices = await navigator.mediaDevices.enumerateDevices();
    const cameras = devices.filter((device) => device.kind === 'videoinput') as InputDeviceInfo[];
    // Returns false in Firefox, which doesn't report a camera's direction.
    return new Set(cameras.map((device) => device.getCapabilities?.().facingMode?.[0])).size > 1;
  },

  /** Whether this is a front camera or a webcam. Webcams don't report a direction. */
  facesUser(stream: MediaStream): boolean {
    return stream.getVideoTracks()[0]!.getSettings().facingMode !== 'environment';
  },

  async abilities(stream: MediaStream): Promise<CameraAbilities> {
    const track = stream.getVideoTracks()[0]!;
    const { zoom, exposureCompensation, torch, focusMode }: CameraCapabilities = track.getCapabilities();
    const photo = hasImageCapture
      ? await new ImageCapture(track).getPhotoCapabilities().catch(() => undefined)
      : undefined;
    const lights = photo?.fillLightMode ?? [];
    const flashes: Flash[] = ['off'];
    if (lights.includes('auto')) flashes.push('auto');
    if (lights.includes('flash')) flashes.push('always');
    if (torch) flashes.push('torch');
    return { zoom, exposure: exposureCompensation, canFocus: !!focusMode?.includes('continuous'), flashes };
  },

  /** Changes settings of the camera, and ignores those that the camera doesn't support. */
  async applySettings(stream: MediaStream, constraints: CameraConstraints): Promise<void> {
    const advanced = [constraints as MediaTrackConstraintSet];
    await stream
      .getVideoTracks()[0]!
      .applyConstraints({ advanced })
      // Ignore errors: the picture then just stays as it is.
      .catch(() => {});
  },

  /** Takes a photo in full resolution, or the current video frame if the camera can't take photos. */
  async takePhoto(stream: MediaStream, flash: Flash): Promise<Blob> {
    if (!hasImageCapture) return this.captureFrame(stream);
    const fillLightMode = fillLightModes[flash];
    const capture = new ImageCapture(stream.getVideoTracks()[0]!);
    return capture.takePhoto(fillLightMode && { fillLightMode }).catch(() => this.captureFrame(stream));
  },

  /** Returns the current video frame as a JPEG. */
  async captureFrame(stream: MediaStream): Promise<Blob> {
    const frame = await grabFrame(stream);
    const canvas = new OffscreenCanvas(frame.width, frame.height);
    canvas.getContext('2d')!.drawImage(frame, 0, 0);
    frame.close();
    return canvas.convertToBlob({ type: 'image/jpeg', quality: 0.92 });
  },

  frames: readFrames,

  stop(stream: MediaStream): void {
    for (const track of stream.getTracks()) track.stop();
  },
};
