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
  /** Undefined while the camera is closed or still opening. */
  stream?: MediaStream;
  readonly settings = new CameraSettings();
  readonly shutter: Shutter;
  /**
   * The photo or video that the user is making. A video is a recording at first. "processing" means that the
   * file isn't ready yet. The user then reviews the file.
   */
  private capture?: VideoRecording | 'processing' | Blob;
  /** False while another page covers this one or the app is hidden. Other apps may then use the camera. */
  private isVisible = false;
  private readonly action: BlockingAction;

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
      onRecordingEnd: () => this.stopRecording(),
    });
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  /** The photo or video that the user hasn't confirmed yet. */
  get captured(): Blob | undefined {
    return this.capture instanceof Blob ? this.capture : undefined;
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

  async switchLens(): Promise<void> {
    if (!this.hasBothLenses || !this.stream || this.capture) return;
    this.lens = this.lens === 'back' ? 'front' : 'back';
    this.closeCamera();
    await this.openCamera();
  }

  async takePhoto(): Promise<void> {
    const { stream, settings } = this;
    if (stream && !this.capture) await this.finishCapture(camera.takePhoto(stream, settings.flash));
  }

  retake(): void {
    this.capture = undefined;
    void this.openCamera();
  }

  confirm(): Promise<void> {
    return this.action.run(async () => {
      if (this.captured) this.finish(await this.services.device.gallery.add(this.captured));
    });
  }

  private get recording(): VideoRecording | undefined {
    return this.capture instanceof VideoRecording ? this.capture : undefined;
  }

  private startRecording(): void {
    const { stream } = this;
    if (!stream || this.capture) {
      this.shutter.reset();
      return;
    }
    const recording = new VideoRecording(stream, () => {
      // End the press if the recording can't start, unless another recording has started in the meantime.
      if (this.recording === recording) this.shutter.release();
    });
    this.capture = recording;
  }

  private stopRecording(): void {
    if (this.recording) void this.finishCapture(this.recording.stop());
  }

  /** Shows the photo or video to the user when it is ready. If there is none, the user can try again. */
  private async finishCapture(capturing: Promise<Blob | undefined>): Promise<void> {
    this.capture = 'processing';
    const file = await capturing.catch((error) => {
      if (!this.signal.aborted) showAndReportError(error, this.services.reportError);
    });
    if (this.signal.aborted) return;
    if (!file) return this.retake();
    runInAction(() => {
      this.capture = file;
    });
  }

  private async openCamera(): Promise<void> {
    // Don't reopen the camera until the user has decided about the photo or video. If that failed, the page
    // would close, and the photo or video would be lost.
    if (!this.isVisible || this.stream || this.capture) return;
    const { lens, allowVideo } = this;
    try {
      const { stream, hasBothLenses, abilities } = await openWithAbilities(lens, allowVideo);
      // Opening the camera takes a while. In the meantime, the user may have left the page, returned to it, or
      // switched the lens.
      if (!this.isVisible || this.stream || lens !== this.lens) return camera.stop(stream);
      this.settings.connect(stream, abilities);
      runInAction(() => {
        this.stream = stream;
        this.hasBothLenses = hasBothLenses;
      });
      void camera.untilLost(stream).then(() => {
        if (stream === this.stream) this.onCameraLost();
      });
    } catch (error) {
      if (!this.isVisible) return;
      this.finish();
      void showDeviceError(error, allowVideo ? 'cameraVideo' : 'cameraPhoto', this.services.reportError);
    }
  }

  private closeCamera(): void {
    this.settings.disconnect();
    if (this.stream) camera.stop(this.stream);
    this.stream = undefined;
  }

  private onHidden(): void {
    this.isVisible = false;
    this.interrupt();
  }

  private onCameraLost(): void {
    this.interrupt();
    void this.openCamera();
  }

  /** Closes the camera, and keeps the video that has been recorded so far. */
  private interrupt(): void {
    const { recording } = this;
    this.shutter.reset();
    if (recording?.hasStarted) this.stopRecording();
    else if (recording) {
      // The encoder is still loading, so there is nothing to keep.
      recording.discard();
      this.capture = undefined;
    }
    this.closeCamera();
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
