import { makeAutoObservable, runInAction } from 'mobx';
import type { ApplyClubReq } from '@/api/schema/gen/club/v1/club_pb';
import type { Services } from '@/app/services';
import { isLocalPath } from '@/device/files';
import { cropImageForUpload } from '@/media/cropImageForUpload';
import { pickImages } from '@/media/pickImages';
import { uploadImage } from '@/media/upload/uploadImage';
import type { PlaceForm } from './PlaceForm';

/**
 * The fields of the form that contain a picture: the URL of the published picture, or the local path of a new
 * one that isn't uploaded yet.
 */
export type PictureField = 'logoUrl' | 'coverUrl';

const pictureFields = ['logoUrl', 'coverUrl'] as const;
const sizesPx = { logoUrl: { width: 450, height: 450 }, coverUrl: { width: 1225, height: 450 } };

/** Sent in place of a picture's path if the user hasn't changed the picture. */
const KEEP_PUBLISHED = '';

type UploadedPaths = Readonly<Record<string, string>>;

/**
 * The logo and the cover in the form for a place. New pictures stay on the phone until the user submits the
 * form. Each picture is uploaded only once.
 */
export class PlacePictures {
  /**
   * Maps the local paths of pictures to their paths on the server. The draft contains this map, so that a
   * repeated submission sends the same paths. If they differed, the server would take the submission for
   * another place and create a second one.
   */
  uploadedPaths: UploadedPaths = {};

  constructor(
    private readonly services: Services,
    private readonly form: PlaceForm,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  async pick(field: PictureField): Promise<void> {
    const [picture] = await pickImages(this.services, { max: 1 });
    const cropped = picture && (await cropImageForUpload({ picture, maxSize: sizesPx[field] }));
    if (!cropped) return;
    this.remove(field);
    this.form.change({ [field]: cropped.path });
  }

  /** Removes a new picture. The form then shows the published one again. */
  remove(field: PictureField): void {
    const path = this.form.place[field];
    if (isLocalPath(path)) void this.services.device.files.remove(path);
    this.form.restorePublishedPicture(field);
  }

  /**
   * Keeps the new pictures of a restored draft if their files still exist. Otherwise shows the published
   * pictures, which may have changed.
   */
  async restore(uploadedPaths: UploadedPaths): Promise<void> {
    this.uploadedPaths = uploadedPaths;
    for (const field of pictureFields) {
      const path = this.form.place[field];
      const isAvailable = isLocalPath(path) && (await this.services.device.files.find(path));
      // The user may have chosen another picture in the meantime.
      const isReplaced = this.form.place[field] !== path;
      if (!isAvailable && !isReplaced) this.form.restorePublishedPicture(field);
    }
  }

  /** Uploads the new pictures. Resolves to the values to send: their paths on the server, or `KEEP_PUBLISHED`. */
  async upload(): Promise<Pick<ApplyClubReq, PictureField>> {
    const { logoUrl, coverUrl } = this.form.place;
    const [logo, cover] = await Promise.all([this.uploadIfNew(logoUrl), this.uploadIfNew(coverUrl)]);
    return { logoUrl: logo, coverUrl: cover };
  }

  /** Deletes the app's local copies of newly chosen pictures. */
  deleteFiles(): void {
    const { logoUrl, coverUrl } = this.form.place;
    void this.services.device.files.remove(...[logoUrl, coverUrl].filter(isLocalPath));
  }

  private async uploadIfNew(path: string): Promise<string> {
    if (!isLocalPath(path)) return KEEP_PUBLISHED;
    const uploadedPath = this.uploadedPaths[path];
    if (uploadedPath) return uploadedPath;
    const file = await this.services.device.files.find(path);
    if (!file) throw new Error(`The picture ${path} is missing on the phone`);
    const newPath = await uploadImage(file, 'place');
    runInAction(() => {
      this.uploadedPaths = { ...this.uploadedPaths, [path]: newPath };
    });
    return newPath;
  }
}
