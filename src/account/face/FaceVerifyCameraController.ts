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
import { showToast } from '@/ui_kit/feedback/overlay';
import { FaceScan } from './FaceScan';
import { findFace } from './findFace';

/** Enough to know a face by, and no more than a phone can follow. */
const HEIGHT = 720;
const COUNTDOWN = 3;
const TICK = 100;
const TICKS = 31;
/** When the pictures are taken from which the best one is sent. */
const PICTURE_TICKS = [1, 11, 21];

const wait = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds));

/**
 * Three seconds to get ready, three seconds to nod: if that was a living face, the first picture that shows all of
 * it goes to the server, once the user agrees. Everything before happens on the phone alone.
 */
export class FaceVerifyCameraController implements PageController {
  stream?: MediaStream;
  /** Seconds until it begins. */
  countdown = 0;
  /** Of the recording, from 0 to 1. */
  progress = 0;
  /** The picture that would be sent. */
  photo?: Blob;
  /** Aborted once another run, or none, has taken the place of this one. */
  private run = new AbortController();
  /** Until a picture is sent or given up, coming back to the app begins nothing new. */
  private isAsking = false;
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
    return this.services.device.lifecycle.whileSeen(() => {
      if (!this.isAsking) void this.start();
      return this.stop;
    });
  }

  private async start(): Promise<void> {
    this.run.abort();
    this.run = new AbortController();
    const { signal } = this.run;
    Object.assign(this, { countdown: 0, progress: 0, photo: undefined });
    const scan = new FaceScan();
    try {
      const stream = await this.open(signal);
      const following = scan.follow(stream);
      // It is looked after once the pictures are taken.
      following.catch(() => {});
      await this.countDown(signal);
      const pictures = await this.record(stream, scan, signal);
      scan.end();
      await following;
      const photo = scan.isAlive ? await pickCompleteFace(pictures) : undefined;
      if (!signal.aborted) await this.ask(photo);
    } catch (error) {
      if (signal.aborted) return;
      this.services.reportError(error);
      // With a camera another try may help.
      if (this.stream) return this.ask(undefined);
      showToast(t((error as DOMException).name === 'NotFoundError' ? 'cameraNotFound' : 'errorOccurred'));
    } finally {
      scan.end();
    }
  }

  private stop(): void {
    this.run.abort();
    if (this.stream) camera.stop(this.stream);
    this.stream = undefined;
  }

  private async open(signal: AbortSignal): Promise<MediaStream> {
    // The phone may have taken the camera away meanwhile.
    const stream = this.stream?.active ? this.stream : await camera.open('front', { height: HEIGHT });
    if (signal.aborted) camera.stop(stream);
    signal.throwIfAborted();
    runInAction(() => {
      this.stream = stream;
    });
    return stream;
  }

  private async countDown(signal: AbortSignal): Promise<void> {
    for (let left = COUNTDOWN; left >= 0; left--) {
      runInAction(() => {
        this.countdown = left;
      });
      if (left > 0) await wait(1000);
      signal.throwIfAborted();
    }
  }

  private async record(stream: MediaStream, scan: FaceScan, signal: AbortSignal): Promise<Blob[]> {
    scan.begin();
    const pictures: Promise<Blob>[] = [];
    for (let tick = 1; tick <= TICKS; tick++) {
      if (PICTURE_TICKS.includes(tick)) pictures.push(camera.takePicture(stream));
      await wait(TICK);
      signal.throwIfAborted();
      runInAction(() => {
        this.progress = tick / TICKS;
      });
    }
    return Promise.all(pictures);
  }

  private async ask(photo: Blob | undefined): Promise<void> {
    runInAction(() => {
      this.photo = photo;
    });
    this.isAsking = true;
    const isConfirmed = await (photo ? wantsToSubmit() : wantsToRetry());
    // The question went with its page: that is no answer.
    if (this.signal.aborted) return;
    if (photo && isConfirmed) return this.submitPhoto(photo);
    this.isAsking = false;
    if (photo || isConfirmed) void this.start();
    else this.finish();
  }

  /** Whatever fails, the picture stays and can be sent again. */
  private async submitPhoto(photo: Blob): Promise<void> {
    let reply: FaceVerifyReply | undefined;
    await this.action.run(async () => {
      reply = await User.faceVerifyNew(await uploadImage(photo, 'face'));
    });
    if (!reply) return this.ask(photo);
    if (reply.status === FaceAuthStatus.FaceAuthStatus_Success)
      void this.services.currentUser.changeProfile({ isVerified: true });
    this.finish(reply);
  }
}

async function pickCompleteFace(pictures: readonly Blob[]): Promise<Blob | undefined> {
  for (const picture of pictures) {
    const face = await findFace(await createImageBitmap(picture));
    if (face?.isComplete) return picture;
  }
  return undefined;
}

const wantsToRetry = () =>
  showConfirmDialog({
    title: t('faceNotDetected'),
    cancelText: t('faceVerifyCancel'),
    confirmText: t('retry'),
    barrierDismissible: false,
  });

/** No means another try. */
const wantsToSubmit = () =>
  showConfirmDialog({
    title: t('faceScanDone'),
    cancelText: t('retry'),
    confirmText: t('faceVerifySubmit'),
    barrierDismissible: false,
  });
