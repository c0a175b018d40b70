import { makeAutoObservable, runInAction } from 'mobx';
import { isLocalPath, type LocalFiles } from '@/device/files';
import { uploadImage } from '@/media/upload/uploadImage';

type UploadedPaths = Readonly<Record<string, string>>;

/** Uploads the pictures of a place, each only once. */
export class PictureUploads {
  /**
   * Maps local paths to paths on the server. Stored with the draft, because the server recognizes a place
   * that is submitted again only if its pictures are the same.
   */
  uploadedPaths: UploadedPaths = {};

  constructor(private readonly files: Pick<LocalFiles, 'find'>) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  restore(uploadedPaths: UploadedPaths): void {
    this.uploadedPaths = uploadedPaths;
  }

  /** Resolves to the path on the server, or to an empty string if the picture isn't new. */
  async upload(localPath: string): Promise<string> {
    if (!isLocalPath(localPath)) return '';
    const uploadedPath = this.uploadedPaths[localPath];
    if (uploadedPath) return uploadedPath;
    const file = await this.files.find(localPath);
    if (!file) throw new Error(`The picture ${localPath} is missing on the phone`);
    const newPath = await uploadImage(file, 'place');
    runInAction(() => {
      this.uploadedPaths = { ...this.uploadedPaths, [localPath]: newPath };
    });
    return newPath;
  }
}
