import { makeAutoObservable, observableRef, runInAction } from 'mobx';
import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import { camera, type Lens } from '@/device/camera';
import type { GalleryAsset } from '@/device/gallery';
import { ButtonWork } from '@/ui_kit/feedback/ButtonWork';
import { showToast } from '@/ui_kit/feedback/overlay';

/** Shows what the camera sees, takes a picture, and keeps it once the user likes it. */
export class CameraController {
  lens: Lens = 'back';
  hasBothLenses = false;
  stream?: MediaStream;
  /** Taken, but not yet confirmed. */
  picture?: Blob;
  private readonly work: ButtonWork;
  private closed = false;

  constructor(
    private readonly services: Pick<Services, 'device' | 'reportError'>,
    private readonly finish: (picture?: GalleryAsset) => void,
  ) {
    this.work = new ButtonWork(services.reportError);
    makeAutoObservable<this, 'services' | 'finish' | 'work' | 'closed'>(this, {
      stream: observableRef,
      picture: observableRef,
      services: false,
      finish: false,
      work: false,
      closed: false,
    });
  }

  /** People know themselves from the mirror. */
  get isMirrored(): boolean {
    return this.stream !== undefined && camera.facesUser(this.stream);
  }

  ready() {
    void this.open();
    // Other apps need the camera while this one isn't seen.
    const follow = this.services.device.lifecycle.listen((state) => {
      if (state === 'hidden') this.stop();
      else if (state === 'resumed') void this.open();
    });
    return [follow];
  }

  close(): void {
    this.closed = true;
    this.stop();
  }

  async switchLens(): Promise<void> {
    this.lens = this.lens === 'back' ? 'front' : 'back';
    this.stop();
    await this.open();
  }

  async capture(): Promise<void> {
    const { stream } = this;
    if (!stream || this.picture) return;
    try {
      const picture = await camera.takePicture(stream);
      runInAction(() => {
        this.picture = picture;
      });
    } catch (error) {
      showToast(t('errorOccurred'));
      this.services.reportError(error);
    }
  }

  retake(): void {
    this.picture = undefined;
  }

  confirm(): Promise<void> {
    return this.work.run(async () => {
      if (this.picture) this.finish(await this.services.device.gallery.add(this.picture));
    });
  }

  private async open(): Promise<void> {
    if (this.stream) return;
    const { lens } = this;
    try {
      const stream = await camera.open(lens);
      const hasBothLenses = await camera.hasBothLenses();
      if (this.closed || this.stream || lens !== this.lens) return camera.stop(stream);
      runInAction(() => Object.assign(this, { stream, hasBothLenses }));
    } catch (error) {
      if (this.closed) return;
      showToast(t((error as DOMException).name === 'NotFoundError' ? 'cameraNotFound' : 'errorOccurred'));
      this.finish();
    }
  }

  private stop(): void {
    if (this.stream) camera.stop(this.stream);
    this.stream = undefined;
  }
}
