import { makeAutoObservable, runInAction } from 'mobx';
import type { Services } from '@/app/services';
import type { GalleryAsset } from '@/device/gallery';
import { pickImages } from '@/media/pickImages';
import { uploadImage } from '@/media/upload/uploadImage';

/**
 * The screenshots of a report. Each one is uploaded only once, even if the user submits the report several
 * times.
 */
export class Evidence {
  pictures: readonly GalleryAsset[] = [];
  /** The names of uploaded screenshots on the server, by local path. */
  private readonly uploadedNames = new Map<string, string>();

  constructor(
    private readonly services: Pick<Services, 'store'>,
    readonly maxPictures = 3,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  get canAddMore(): boolean {
    return this.pictures.length < this.maxPictures;
  }

  async add(): Promise<void> {
    const chosen = await pickImages(this.services, { max: this.maxPictures, selected: this.pictures });
    runInAction(() => {
      if (chosen.length > 0) this.pictures = chosen;
    });
  }

  remove(picture: GalleryAsset): void {
    this.pictures = this.pictures.filter((other) => other !== picture);
  }

  /** Returns the names of the screenshots on the server. Throws if an upload fails. */
  async upload(): Promise<string[]> {
    const { pictures, uploadedNames } = this;
    for (const { path, file } of pictures) {
      if (!uploadedNames.has(path)) uploadedNames.set(path, await uploadImage(file, 'report'));
    }
    return pictures.map(({ path }) => uploadedNames.get(path)!);
  }
}
