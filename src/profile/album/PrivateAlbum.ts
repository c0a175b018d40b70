import { makeAutoObservable, observableRef, runInAction } from 'mobx';
import { User } from '@/api/client/user';
import type { Services } from '@/app/services';
import { inSession, ofSession } from '@/app/session/Session';
import type { LocalFile } from '@/device/files';
import { uploadImage } from '@/media/upload/uploadImage';

interface Photo {
  /** Where it is shown from: the phone, as long as it was added here. */
  picture: string;
  /** By which the back end knows it; none until it has been uploaded. */
  stored?: string;
  hasFailed?: boolean;
}

/**
 * The private album of the signed-in user. Each change is saved by itself, in the order in which it was made, also
 * after the page has closed. A photo that can't be uploaded waits for another try and costs no other photo.
 */
export class PrivateAlbum {
  photos: readonly Photo[] = [];
  private saving: Promise<unknown> = Promise.resolve();
  private unsaved = 0;

  constructor(private readonly services: Pick<Services, 'reportError'>) {
    makeAutoObservable<this, 'services' | 'saving'>(this, {
      services: false,
      saving: false,
      photos: observableRef,
    });
  }

  get isSaving(): boolean {
    return this.unsaved > 0;
  }

  /** As the back end has it. What is still on its way there stays. */
  show(stored: readonly string[]): void {
    if (!this.isSaving) this.photos = stored.map((picture) => ({ picture, stored: picture }));
  }

  add({ path, file }: LocalFile): Promise<void> {
    this.photos = [...this.photos, { picture: path }];
    return this.upload(path, file);
  }

  /** Tries again what failed. */
  retry(picture: string, file: Blob): Promise<void> {
    this.patch(picture, { hasFailed: false });
    return this.upload(picture, file);
  }

  /** It is back when the server refuses. */
  async remove(picture: string): Promise<void> {
    const { photos } = this;
    const removed = photos.find((photo) => photo.picture === picture);
    if (!removed) return;
    this.photos = photos.filter((photo) => photo !== removed);
    if (!removed.stored || (await this.save())) return;
    runInAction(() => {
      const place = photos.indexOf(removed);
      this.photos = [...this.photos.slice(0, place), removed, ...this.photos.slice(place)];
    });
  }

  private async upload(picture: string, file: Blob): Promise<void> {
    this.unsaved++;
    try {
      const stored = await uploadImage(file, 'profile');
      this.patch(picture, { stored });
      if (!(await this.save())) this.patch(picture, { stored: undefined, hasFailed: true });
    } catch (error) {
      this.patch(picture, { hasFailed: true });
      this.services.reportError(error);
    } finally {
      runInAction(() => this.unsaved--);
    }
  }

  private patch(picture: string, changes: Partial<Photo>): void {
    this.photos = this.photos.map((photo) => (photo.picture === picture ? { ...photo, ...changes } : photo));
  }

  /** The back end takes the whole album. */
  private async save(): Promise<boolean> {
    this.unsaved++;
    const save = async () => User.updateAlbum(this.photos.flatMap(({ stored }) => stored ?? []));
    const saving = this.saving.then(save);
    this.saving = saving.catch(() => {});
    try {
      return await saving;
    } finally {
      runInAction(() => this.unsaved--);
    }
  }
}

export const privateAlbumOf = ofSession((services) => new PrivateAlbum(services));

export const usePrivateAlbum = inSession(privateAlbumOf);
