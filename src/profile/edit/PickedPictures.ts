import { checkAvatarFace, type FaceCheck } from '@/account/face/checkAvatarFace';
import { submitLateFace } from '@/account/face/submitLateFace';
import type { GetInfoReply } from '@/api/schema/gen/user/v1/user_pb';
import type { Services } from '@/app/services';
import type { ProfileChanges } from '@/app/sync/mutations';
import { isLocalPath, type LocalPath } from '@/device/files';
import { uploadImage } from '@/media/upload/uploadImage';

/** The new avatar and cover picture in the profile editor. Their files are deleted when the editor closes. */
export class PickedPictures {
  private readonly paths = new Set<LocalPath>();
  /** Detects whether the new avatar shows a face. */
  private faceCheck?: FaceCheck;

  constructor(private readonly services: Services) {}

  /** Remembers the files of new pictures, so that `deleteFiles` can delete them. */
  add({ avatar, backgroundImage }: ProfileChanges): void {
    for (const picture of [avatar, backgroundImage])
      if (picture && isLocalPath(picture)) this.paths.add(picture);
  }

  /** Call this as soon as the user has picked the avatar, because the face detection takes a while. */
  startFaceCheck(avatar: Blob): void {
    this.faceCheck = checkAvatarFace(avatar);
  }

  /**
   * Uploads the pictures of a profile that are only on this phone. Passes each path on the server to
   * `onUploaded` immediately, so that a retry after an error doesn't upload the same picture again.
   */
  async upload(
    { avatar, backgroundImage }: GetInfoReply,
    onUploaded: (changes: ProfileChanges) => void,
  ): Promise<void> {
    if (isLocalPath(avatar)) {
      const path = await this.uploadFile(avatar);
      onUploaded({ avatar: path, isFace: await this.faceCheck?.waitForFace() });
    }
    if (isLocalPath(backgroundImage)) onUploaded({ backgroundImage: await this.uploadFile(backgroundImage) });
  }

  /** Call this after the profile was saved. */
  submitLateFace(): Promise<void> {
    return submitLateFace(this.services, this.faceCheck);
  }

  deleteFiles(): void {
    this.services.device.files.remove(...this.paths).catch(this.services.reportError);
  }

  private async uploadFile(path: LocalPath): Promise<string> {
    return uploadImage(await this.services.openMedia(path), 'profile');
  }
}
