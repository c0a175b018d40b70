import { makeAutoObservable, runInAction } from 'mobx';
import type { Services } from '@/app/services';
import type { LocalPath } from '@/device/files';
import type { GalleryAsset } from '@/device/gallery';
import { pickImages } from '@/media/pickImages';
import { uploadImage } from '@/media/upload/uploadImage';

/**
 * The pictures that the user attaches to a report as evidence. Each one is uploaded only once, even if the
 * user submits the report again.
 */
export class Evidence {
  pictures: readonly GalleryAsset[] = [];
  readonly maxPictures: number;
  /** Maps the local path of each uploaded picture to its path on the server. */
  private readonly uploadedPaths = new Map<LocalPath, string>();

  constructor(
    private readonly services: Pick<Services, 'store' | 'currentUser'>,
    { maxPictures = 3 } = {},
  ) {
    this.maxPictures = maxPictures;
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

  /** Resolves to the paths of the pictures on the server. Rejects if an upload fails. */
  async upload(): Promise<string[]> {
    const paths: string[] = [];
    for (const { path, file } of this.pictures) {
      const uploadedPath = this.uploadedPaths.get(path) ?? (await uploadImage(file, 'report'));
      this.uploadedPaths.set(path, uploadedPath);
      paths.push(uploadedPath);
    }
    return paths;
  }
}
