import { makeAutoObservable, runInAction } from 'mobx';
import type { PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import { camera, type Lens } from '@/device/camera';
import type { GalleryAsset } from '@/device/gallery';
import { BlockingAction } from '@/ui_kit/feedback/BlockingAction';
import { showToast } from '@/ui_kit/feedback/overlay';
import { showAndReportError } from '@/ui_kit/feedback/showAndReportError';
import { CameraLook } from './CameraLook';
import { Shutter } from './Shutter';

/** A shorter video was a tap that took too long. */
const MIN_VIDEO_MS = 3000;

const loadEncoder = () => import('@/device/videos/encodeStream');

export interface CameraOptions {
  /** Held, the shutter records up to half a minute. */
  allowVideo?: boolean;
}

/** Shows what the camera sees, takes a picture or a video, and keeps it once the user likes it. */
export class CameraController implements PageController {
  lens: Lens = 'back';
  hasBothLenses = false;
  stream?: MediaStream;
  /** Taken, but not yet confirmed. */
  taken?: Blob;
  readonly look = new CameraLook();
  readonly shutter: Shutter;
  private busy = false;
  private recording?: Promise<{ stop: () => Promise<Blob | undefined> }>;
  private readonly action: BlockingAction;
  private isSeen = false;

  constructor(
    private readonly services: Pick<Services, 'device' | 'reportError'>,
    private readonly signal: AbortSignal,
    readonly allowVideo: boolean,
    private readonly finish: (taken?: GalleryAsset) => void,
  ) {
    this.action = new BlockingAction(services.reportError);
    this.shutter = new Shutter(allowVideo, {
      tap: () => void this.capture(),
      startRecording: () => this.startRecording(),
      stopRecording: () => void this.stopRecording(),
    });
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  /** People know themselves from the mirror. */
  get isMirrored(): boolean {
    return this.stream !== undefined && camera.facesUser(this.stream);
  }

  ready() {
    // The first video begins as fast as any other.
    if (this.allowVideo) void loadEncoder().catch(() => {});
  }

  onVisible() {
    return this.services.device.lifecycle.whileSeen(() => {
      this.isSeen = true;
      void this.open();
      return this.rest;
    });
  }

  close(): void {
    this.shutter.reset();
    this.giveUpRecording();
    this.stop();
  }

  async switchLens(): Promise<void> {
    if (!this.hasBothLenses || !this.stream || this.shutter.recording || this.busy) return;
    this.lens = this.lens === 'back' ? 'front' : 'back';
    this.stop();
    await this.open();
  }

  async capture(): Promise<void> {
    const { stream, look } = this;
    if (stream) await this.take(() => camera.takePhoto(stream, look.flash));
  }

  retake(): void {
    this.taken = undefined;
    void this.open();
  }

  confirm(): Promise<void> {
    return this.action.run(async () => {
      if (this.taken) this.finish(await this.services.device.gallery.add(this.taken));
    });
  }

  private startRecording(): void {
    const { stream } = this;
    if (!stream || this.busy) {
      this.shutter.reset();
      return;
    }
    const recording = loadEncoder().then(async ({ encodeStream }) => {
      const encoding = await encodeStream(stream);
      const startedAt = performance.now();
      return {
        async stop() {
          if (performance.now() - startedAt >= MIN_VIDEO_MS) return encoding.finish();
          encoding.discard();
          return undefined;
        },
      };
    });
    this.recording = recording;
    // The finger may press for another one by now.
    recording.catch(() => this.recording === recording && this.shutter.release());
  }

  private async stopRecording(): Promise<void> {
    const { recording } = this;
    this.recording = undefined;
    if (recording) await this.take(async () => (await recording).stop());
  }

  private giveUpRecording(): void {
    void this.recording?.then(({ stop }) => stop()).catch(() => {});
    this.recording = undefined;
  }

  /** Nothing else can be taken meanwhile. */
  private async take(work: () => Promise<Blob | undefined>): Promise<void> {
    if (this.busy || this.taken) return;
    this.busy = true;
    try {
      const taken = await work();
      runInAction(() => {
        if (!this.signal.aborted) this.taken = taken;
      });
    } catch (error) {
      if (!this.signal.aborted) showAndReportError(error, this.services.reportError);
    } finally {
      this.busy = false;
    }
  }

  /** Not behind what was taken: another app may have the camera, and that must not cost the picture. */
  private async open(): Promise<void> {
    if (this.stream || this.taken) return;
    const { lens, allowVideo } = this;
    try {
      const stream = await camera.open(lens, { sound: allowVideo });
      const [hasBothLenses, abilities] = await Promise.all([
        camera.hasBothLenses(),
        camera.abilities(stream),
      ]);
      // Phones take a while to open it: the user may have turned to something else.
      if (!this.isSeen || this.stream || lens !== this.lens) return camera.stop(stream);
      this.look.begin(stream, abilities);
      runInAction(() => Object.assign(this, { stream, hasBothLenses }));
      void camera.lost(stream).then(() => {
        if (stream === this.stream) void this.letGo();
      });
    } catch (error) {
      if (!this.isSeen) return;
      showToast(t((error as DOMException).name === 'NotFoundError' ? 'cameraNotFound' : 'errorOccurred'));
      this.finish();
    }
  }

  private async rest(): Promise<void> {
    this.isSeen = false;
    await this.letGo();
  }

  /** What has been recorded until now stays. Whoever still looks, or does so again by then, gets another one. */
  private async letGo(): Promise<void> {
    this.shutter.reset();
    // Until its code is there nothing is recorded, and nobody is watched for that.
    if (!(await Promise.race([this.recording, undefined]))) this.giveUpRecording();
    await this.stopRecording();
    this.stop();
    if (this.isSeen) await this.open();
  }

  private stop(): void {
    this.look.end();
    if (this.stream) camera.stop(this.stream);
    this.stream = undefined;
  }
}
