import { makeAutoObservable, runInAction } from 'mobx';
import { User } from '@/api/client/user';
import { KEPT, nextTimestamp } from '@/app/choices/logicalClock';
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

/** Its address without the signature, which is another one at every answer. */
const fileOf = (address: string) => address.split('?', 1)[0];

/**
 * The private album of the signed-in user. Each change is saved by itself, in the order in which it was made, also
 * after the page has closed. A photo that can't be uploaded waits for another try and costs no other photo.
 */
export class PrivateAlbum {
  photos: readonly Photo[] = [];
  /** As the back end has it; the phone may remember an album that has changed since. */
  private stored?: readonly string[];
  private saving: Promise<unknown> = Promise.resolve();
  private unsaved = 0;
  private savedAt = 0;

  constructor(private readonly services: Pick<Services, 'reportError'>) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  get isSaving(): boolean {
    return this.unsaved > 0;
  }

  /** What the back end told to whom asked at that moment. What waits for another try stays. */
  show(stored: readonly string[], asked: number): void {
    if (this.isSaving || asked < this.savedAt) return;
    if (asked !== KEPT) this.stored = stored;
    const waiting = this.photos.filter(({ hasFailed }) => hasFailed);
    this.photos = [...stored.map((picture) => ({ picture, stored: picture })), ...waiting];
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
    const { stored } = removed;
    if (!stored || (await this.save((all) => all.filter((photo) => fileOf(photo) !== fileOf(stored)))))
      return;
    runInAction(() => {
      const place = photos.indexOf(removed);
      this.photos = [...this.photos.slice(0, place), removed, ...this.photos.slice(place)];
    });
  }

  private async upload(picture: string, file: Blob): Promise<void> {
    this.unsaved++;
    try {
      const stored = await uploadImage(file, 'profile');
      if (!this.photos.some((photo) => photo.picture === picture)) return;
      this.patch(picture, { stored });
      const isSaved = await this.save((all) => [...all, stored]);
      if (!isSaved) this.patch(picture, { stored: undefined, hasFailed: true });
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

  /** The back end takes the album as a whole: what another phone has put there stays. */
  private async save(change: (all: readonly string[]) => readonly string[]): Promise<boolean> {
    this.unsaved++;
    const save = async () => {
      const all = this.stored ?? (await User.getInfo())?.privateAlbum;
      const changed = all && change(all);
      if (!changed || !(await User.updateAlbum([...changed]))) return false;
      this.stored = changed;
      return true;
    };
    const saving = this.saving.then(save);
    this.saving = saving.catch(() => {});
    try {
      return await saving;
    } finally {
      this.savedAt = nextTimestamp();
      runInAction(() => this.unsaved--);
    }
  }
}

export const privateAlbumOf = ofSession((services) => new PrivateAlbum(services));

export const usePrivateAlbum = inSession(privateAlbumOf);
