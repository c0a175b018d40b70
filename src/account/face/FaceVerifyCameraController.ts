import { makeAutoObservable, runInAction } from 'mobx';
import { User } from '@/api/client/user';
import { FaceAuthStatus, type FaceVerifyReply } from '@/api/schema/gen/user/v1/user_pb';
import type { PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import { camera } from '@/device/camera';
import { uploadImage } from '@/media/upload/uploadImage';
import { showConfirmDialog } from '@/ui_kit/dialogs/showConfirmDialog';
import { BlockingAction } from '@/ui_kit/feedback/BlockingAction';
import { showDeviceError } from '@/ui_kit/permissions/showDeviceError';
import { FaceScan } from './FaceScan';
import { fetchFaceModels, findFace } from './findFace';

/** In pixels. Enough to recognize a face, and few enough for phones to process the video live. */
const VIDEO_HEIGHT = 720;
const COUNTDOWN_SECONDS = 3;
/** The recording takes three seconds. It is divided into ticks, at which the progress bar moves. */
const TICK_MS = 100;
const RECORDING_TICKS = 31;
/** A photo is taken once per second, at these ticks. The first photo with a complete face is submitted. */
const PHOTO_TICKS = [1, 11, 21];

const wait = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds));

/**
 * Verifies the user's face. After a countdown, the user nods for three seconds, which proves that the camera
 * sees a real face and not a photo. The video never leaves the phone. If the user agrees, one picture is sent
 * to the server.
 */
export class FaceVerifyCameraController implements PageController {
  stream?: MediaStream;
  /** Seconds until the recording starts. Undefined while the camera and the face detection are loading. */
  countdown?: number = undefined;
  /** How much of the recording is done, from 0 to 1. */
  progress = 0;
  /** The photo that the user is asked to submit. */
  photo?: Blob;
  /** Aborted when a new attempt starts or the page is hidden. */
  private attempt = new AbortController();
  /**
   * True while a dialog is open or the photo is being submitted. No new attempt may start in the meantime.
   */
  private isConfirming = false;
  private readonly action: BlockingAction;

  constructor(
    private readonly services: Pick<Services, 'currentUser' | 'device' | 'reportError'>,
    private readonly signal: AbortSignal,
    private readonly finish: (reply?: FaceVerifyReply) => void,
  ) {
    this.action = new BlockingAction(services.reportError);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  onVisible() {
    return this.services.device.lifecycle.whileVisible(() => {
      if (!this.isConfirming) void this.start();
      return this.stop;
    });
  }

  private async start(): Promise<void> {
    this.attempt.abort();
    this.attempt = new AbortController();
    const { signal } = this.attempt;
    this.countdown = undefined;
    this.progress = 0;
    this.photo = undefined;
    try {
      const photo = await this.scanFace(signal);
      if (signal.aborted) return;
      await (photo ? this.offerToSubmit(photo) : this.offerToRetry());
    } catch (error) {
      if (signal.aborted) return;
      const { reportError } = this.services;
      if (!this.stream?.active) {
        this.finish();
        return showDeviceError(error, 'cameraPhoto', reportError);
      }
      reportError(error);
      // The camera works, so another attempt may succeed.
      return this.offerToRetry();
    }
  }

  /** Resolves to a photo of the user, or to undefined if the face didn't nod or was never complete. */
  private async scanFace(signal: AbortSignal): Promise<Blob | undefined> {
    const stream = await this.openCamera(signal);
    await fetchFaceModels();
    signal.throwIfAborted();
    const scan = new FaceScan();
    const tracking = scan.track(stream);
    // The `await tracking` below handles errors. Until then, this prevents them from being reported as
    // unhandled.
    tracking.catch(() => {});
    try {
      await this.countDown(signal);
      const photos = await this.record(stream, scan, signal);
      scan.end();
      await tracking;
      return scan.hasNodded ? await findCompleteFace(photos) : undefined;
    } finally {
      scan.end();
    }
  }

  private stop(): void {
    this.attempt.abort();
    if (this.stream) camera.stop(this.stream);
    this.stream = undefined;
  }

  private async openCamera(signal: AbortSignal): Promise<MediaStream> {
    // Opens the camera again if the system has stopped it during the last attempt.
    const stream = this.stream?.active ? this.stream : await camera.open('front', { height: VIDEO_HEIGHT });
    if (signal.aborted) camera.stop(stream);
    signal.throwIfAborted();
    runInAction(() => {
      this.stream = stream;
    });
    return stream;
  }

  private async countDown(signal: AbortSignal): Promise<void> {
    for (let seconds = COUNTDOWN_SECONDS; seconds >= 0; seconds--) {
      runInAction(() => {
        this.countdown = seconds;
      });
      if (seconds > 0) await wait(1000);
      signal.throwIfAborted();
    }
  }

  private async record(stream: MediaStream, scan: FaceScan, signal: AbortSignal): Promise<Blob[]> {
    scan.startMeasuring();
    const photos: Promise<Blob | undefined>[] = [];
    for (let tick = 1; tick <= RECORDING_TICKS; tick++) {
      // Ignore a failed photo, because the others may show the face.
      if (PHOTO_TICKS.includes(tick)) photos.push(camera.captureFrame(stream).catch(() => undefined));
      await wait(TICK_MS);
      signal.throwIfAborted();
      runInAction(() => {
        this.progress = tick / RECORDING_TICKS;
      });
    }
    return (await Promise.all(photos)).filter((photo) => photo !== undefined);
  }

  private async offerToRetry(): Promise<void> {
    this.isConfirming = true;
    const wantsToRetry = await showConfirmDialog({
      title: t('faceNotDetected'),
      cancelText: t('faceVerifyCancel'),
      confirmText: t('retry'),
      barrierDismissible: false,
    });
    this.isConfirming = false;
    // The dialog also closes when the user leaves the page.
    if (this.signal.aborted) return;
    if (wantsToRetry) void this.start();
    else this.finish();
  }

  /** Lets the user submit the photo or take another one. */
  private async offerToSubmit(photo: Blob): Promise<void> {
    runInAction(() => {
      this.photo = photo;
    });
    this.isConfirming = true;
    const wantsToSubmit = await showConfirmDialog({
      title: t('faceScanDone'),
      cancelText: t('retry'),
      confirmText: t('faceVerifySubmit'),
      barrierDismissible: false,
    });
    if (this.signal.aborted) return;
    if (wantsToSubmit) return this.submitPhoto(photo);
    this.isConfirming = false;
    void this.start();
  }

  /** If an error occurs, the user can submit the same photo again. */
  private async submitPhoto(photo: Blob): Promise<void> {
    let reply: FaceVerifyReply | undefined;
    await this.action.run(async () => {
      reply = await User.faceVerifyNew(await uploadImage(photo, 'face'));
    });
    // The session may have ended during the upload, which closes the page.
    if (this.signal.aborted) return;
    if (!reply) return this.offerToSubmit(photo);
    if (reply.status === FaceAuthStatus.FaceAuthStatus_Success)
      void this.services.currentUser.changeProfile({ isVerified: true });
    this.finish(reply);
  }
}

async function findCompleteFace(photos: readonly Blob[]): Promise<Blob | undefined> {
  for (const photo of photos) {
    const face = await findFace(await createImageBitmap(photo));
    if (face?.isComplete) return photo;
  }
  return undefined;
}
