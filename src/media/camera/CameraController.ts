import { makeAutoObservable, runInAction } from 'mobx';
import type { Disposer, PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { camera, type Lens } from '@/device/camera';
import type { GalleryAsset } from '@/device/gallery';
import { BlockingAction } from '@/ui_kit/feedback/BlockingAction';
import { showAndReportError } from '@/ui_kit/feedback/showAndReportError';
import { showDeviceError } from '@/ui_kit/permissions/showDeviceError';
import { CameraSettings } from './CameraSettings';
import { Shutter } from './Shutter';
import { prepareToRecordVideo, VideoRecording } from './VideoRecording';

export interface CameraOptions {
  /** Whether holding the shutter button records a video. */
  allowVideo?: boolean;
}

/** Takes a photo or video, shows it to the user, and adds it to the gallery once they confirm. */
export class CameraController implements PageController {
  lens: Lens = 'back';
  hasBothLenses = false;
  stream?: MediaStream;
  /** The photo or video that the user hasn't confirmed yet. */
  captured?: Blob;
  readonly settings = new CameraSettings();
  readonly shutter: Shutter;
  /** True while a photo is being taken, or a recorded video is being finished. */
  private isCapturing = false;
  private recording?: VideoRecording;
  private readonly action: BlockingAction;
  /** False while another page covers this one or the app is hidden. Other apps may then use the camera. */
  private isVisible = false;

  constructor(
    private readonly services: Pick<Services, 'device' | 'reportError'>,
    private readonly signal: AbortSignal,
    readonly allowVideo: boolean,
    private readonly finish: (asset?: GalleryAsset) => void,
  ) {
    this.action = new BlockingAction(services.reportError);
    this.shutter = new Shutter(allowVideo, {
      onTap: () => void this.takePhoto(),
      onRecordingStart: () => this.startRecording(),
      onRecordingEnd: () => void this.stopRecording(),
    });
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  /** People expect the picture of a front camera to be mirrored. */
  get isMirrored(): boolean {
    return this.stream !== undefined && camera.facesUser(this.stream);
  }

  ready(): void {
    if (this.allowVideo) prepareToRecordVideo();
  }

  onVisible(): Disposer {
    return this.services.device.lifecycle.whileVisible(() => {
      this.isVisible = true;
      void this.openCamera();
      return this.onHidden;
    });
  }

  close(): void {
    this.shutter.reset();
    this.discardRecording();
    this.stopCamera();
  }

  async switchLens(): Promise<void> {
    if (!this.hasBothLenses || !this.stream || this.shutter.isRecording || this.isCapturing) return;
    this.lens = this.lens === 'back' ? 'front' : 'back';
    this.stopCamera();
    await this.openCamera();
  }

  async takePhoto(): Promise<void> {
    const { stream, settings } = this;
    if (stream) await this.capture(() => camera.takePhoto(stream, settings.flash));
  }

  retake(): void {
    this.captured = undefined;
    void this.openCamera();
  }

  confirm(): Promise<void> {
    return this.action.run(async () => {
      if (this.captured) this.finish(await this.services.device.gallery.add(this.captured));
    });
  }

  private startRecording(): void {
    const { stream } = this;
    if (!stream || this.isCapturing) {
      this.shutter.reset();
      return;
    }
    const recording = new VideoRecording(stream, () => {
      // End the press if the recording can't start, unless another recording has started in the meantime.
      if (this.recording === recording) this.shutter.release();
    });
    this.recording = recording;
  }

  private async stopRecording(): Promise<void> {
    const { recording } = this;
    this.recording = undefined;
    if (recording) await this.capture(() => recording.stop());
  }

  private discardRecording(): void {
    this.recording?.discard();
    this.recording = undefined;
  }

  private async capture(take: () => Promise<Blob | undefined>): Promise<void> {
    if (this.isCapturing || this.captured) return;
    this.isCapturing = true;
    try {
      const captured = await take();
      runInAction(() => {
        if (!this.signal.aborted) this.captured = captured;
      });
    } catch (error) {
      if (!this.signal.aborted) showAndReportError(error, this.services.reportError);
    } finally {
      this.isCapturing = false;
    }
  }

  private async openCamera(): Promise<void> {
    // Keep the camera closed while the user reviews a captured photo. If the camera failed to open, the page
    // would close and the photo would be lost.
    if (this.stream || this.captured) return;
    const { lens, allowVideo } = this;
    try {
      const { stream, hasBothLenses, abilities } = await openWithAbilities(lens, allowVideo);
      // Opening the camera takes a while. In the meantime, the user may have left the page or switched the
      // lens.
      if (!this.isVisible || this.stream || lens !== this.lens) return camera.stop(stream);
      this.settings.connect(stream, abilities);
      runInAction(() => {
        this.stream = stream;
        this.hasBothLenses = hasBothLenses;
      });
      void camera.untilLost(stream).then(() => {
        if (stream === this.stream) void this.releaseCamera();
      });
    } catch (error) {
      if (!this.isVisible) return;
      this.finish();
      void showDeviceError(error, allowVideo ? 'cameraVideo' : 'cameraPhoto', this.services.reportError);
    }
  }

  private async onHidden(): Promise<void> {
    this.isVisible = false;
    await this.releaseCamera();
  }

  /**
   * Stops the camera, and keeps the video that has been recorded so far. Reopens the camera if the page is
   * visible.
   */
  private async releaseCamera(): Promise<void> {
    this.shutter.reset();
    // Discard a recording whose encoder is still loading, because waiting for the encoder would keep the
    // camera on.
    if (this.recording?.hasStarted) await this.stopRecording();
    else this.discardRecording();
    this.stopCamera();
    if (this.isVisible) await this.openCamera();
  }

  private stopCamera(): void {
    this.settings.disconnect();
    if (this.stream) camera.stop(this.stream);
    this.stream = undefined;
  }
}

async function openWithAbilities(lens: Lens, sound: boolean) {
  const stream = await camera.open(lens, { sound });
  try {
    const [hasBothLenses, abilities] = await Promise.all([camera.hasBothLenses(), camera.abilities(stream)]);
    return { stream, hasBothLenses, abilities };
  } catch (error) {
    camera.stop(stream);
    throw error;
  }
}
