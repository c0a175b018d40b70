import { makeAutoObservable, runInAction } from 'mobx';
import type { Services } from '@/app/services';
import type { GalleryAsset } from '@/device/gallery';
import { pickImages } from '@/media/pickImages';
import { uploadImage } from '@/media/upload/uploadImage';

/** Screenshots that go with a report. What has been uploaded isn't sent a second time. */
export class Evidence {
  /** In the order in which they were chosen. */
  pictures: readonly GalleryAsset[] = [];
  private readonly uploaded = new Map<string, string>();

  constructor(
    private readonly services: Pick<Services, 'store'>,
    readonly most = 3,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  get hasRoom(): boolean {
    return this.pictures.length < this.most;
  }

  async add(): Promise<void> {
    const chosen = await pickImages(this.services, { max: this.most, selected: this.pictures });
    runInAction(() => {
      if (chosen.length > 0) this.pictures = chosen;
    });
  }

  remove(picture: GalleryAsset): void {
    this.pictures = this.pictures.filter((one) => one !== picture);
  }

  /** The names under which the back end finds them. Fails when one doesn't arrive; the others needn't go again. */
  async upload(): Promise<string[]> {
    const { pictures, uploaded } = this;
    for (const { path, file } of pictures) {
      if (!uploaded.has(path)) uploaded.set(path, await uploadImage(file, 'report'));
    }
    return pictures.map(({ path }) => uploaded.get(path)!);
  }
}
