import { compareStructural, makeAutoObservable, reaction, runInAction } from 'mobx';
import { untilReachable } from '@/api/client/untilReachable';
import type { Services } from '@/app/services';
import { sessionHook, sessionScoped } from '@/app/session/sessionScoped';
import { persistedValueAt } from '@/app/stores/PersistedValue';
import { type MutationQueue, mutationQueueOf } from '@/app/sync/MutationQueue';
import { photoKey } from '@/app/sync/photoKey';
import type { SubmissionKind } from '@/app/sync/SubmissionKind';
import { submissionsOf } from '@/app/sync/Submissions';
import { t } from '@/app/texts/texts';
import { uploadImage } from '@/media/upload/uploadImage';
import { showToast } from '@/ui_kit/feedback/overlay';
import { showAndReportError } from '@/ui_kit/feedback/showAndReportError';

interface Photo {
  /** Where it is shown from: the phone, as long as it was added here. */
  picture: string;
  /** By which the back end knows it; none until it has been uploaded. */
  stored?: string;
  hasFailed?: boolean;
}

/** More than an album holds. */
const MAX_ORIGINS = 30;

/** Tells which photo of the phone's is in the album, without a path that would keep the file from being tidied away. */
const originOf = (stored: string, picture: string) =>
  `${photoKey(stored)} ${picture.slice(picture.indexOf(':') + 1)}`;

/**
 * The private album of the signed-in user. Each photo is saved by itself, also after the page has closed. One that
 * can't be uploaded waits for another try and costs no other photo.
 */
export class PrivateAlbum {
  photos: readonly Photo[] = [];
  private unsaved = 0;
  private readonly mutationQueue: MutationQueue;

  constructor(private readonly services: Services) {
    this.mutationQueue = mutationQueueOf(services);
    const waiting = persistedValueAt<string[]>(services, services.currentUser.unsentKey('album_photos'), []);
    const isPending = (picture: string) =>
      submissionsOf(services).isPending(albumPhotoSubmission.name, picture);
    this.photos = waiting.initialValue.map((picture) => ({ picture, hasFailed: !isPending(picture) }));
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
    reaction(() => this.photos.filter(({ stored }) => !stored).map(({ picture }) => picture), waiting.save, {
      equals: compareStructural,
    });
    this.mutationQueue.subscribe('albumPhoto', this.addSaved);
  }

  get isSaving(): boolean {
    return this.unsaved > 0;
  }

  /** What the back end told to whom asked at that moment. What it doesn't know yet stays. */
  show(stored: readonly string[], requestedAt: number): void {
    const isIn = (photo: string, serverValue: string) =>
      this.mutationQueue.reconcile('albumPhoto', photoKey(photo), serverValue, requestedAt) !== '';
    const inAlbum = stored.filter((photo) => isIn(photo, photo));
    const names = new Set(inAlbum.map(photoKey));
    const waiting = this.photos.filter(
      ({ stored: own }) => !own || (!names.has(photoKey(own)) && isIn(own, '')),
    );
    this.photos = [...inAlbum.map((picture) => ({ picture, stored: picture })), ...waiting];
  }

  /** One that is chosen again is there already, perhaps since an earlier run of the app. */
  async add(picture: string): Promise<void> {
    const { origins } = this;
    const known = this.photos.find(
      (photo) =>
        photo.picture === picture || (photo.stored && origins.includes(originOf(photo.stored, picture))),
    );
    if (known) return known.hasFailed ? this.retry(picture) : undefined;
    this.photos = [...this.photos, { picture }];
    return this.upload(picture);
  }

  /** Tries again what failed. */
  retry(picture: string): Promise<void> {
    this.patch(picture, { hasFailed: false });
    return this.upload(picture);
  }

  /** Unless the user has removed it meanwhile, it is one of the album's now. */
  async onUploaded(picture: string, stored: string): Promise<void> {
    if (!this.photos.some((photo) => photo.picture === picture)) return;
    const origins = [...this.origins, originOf(stored, picture)].slice(-MAX_ORIGINS);
    void this.services.store.setStringList(this.originsKey, origins);
    this.patch(picture, { stored });
    if (!(await this.save(stored, true))) this.patch(picture, { stored: undefined, hasFailed: true });
  }

  onFailed(picture: string): void {
    this.patch(picture, { hasFailed: true });
  }

  /** It is back when the server refuses. Since the user was asked, its address may have been signed anew. */
  async remove(picture: string): Promise<void> {
    const { photos } = this;
    const removed = photos.find((photo) => photoKey(photo.picture) === photoKey(picture));
    if (!removed) return;
    this.photos = photos.filter((photo) => photo !== removed);
    const { stored } = removed;
    if (!stored) submissionsOf(this.services).forget(albumPhotoSubmission, picture);
    if (!stored || (await this.save(stored, false))) return;
    runInAction(() => {
      const others = this.photos.filter((photo) => photo.stored !== stored);
      this.photos = others.toSpliced(photos.indexOf(removed), 0, removed);
    });
  }

  private get origins(): string[] {
    return this.services.store.getStringList(this.originsKey);
  }

  private get originsKey() {
    return this.services.currentUser.userKey('_album_origins');
  }

  /** An earlier run of the app may have added it. */
  private addSaved(name: string, address: string): void {
    const isKnown = this.photos.some(({ stored }) => stored && photoKey(stored) === name);
    if (address && !isKnown) this.photos = [...this.photos, { picture: address, stored: address }];
  }

  private async upload(picture: string): Promise<void> {
    this.unsaved++;
    try {
      await submissionsOf(this.services).submit(albumPhotoSubmission, picture);
    } catch (error) {
      // Whoever has left the page sees no tile that offers another try.
      showAndReportError(error, this.services.reportError, 'albumPhotoNotSaved');
    } finally {
      runInAction(() => this.unsaved--);
    }
  }

  private patch(picture: string, changes: Partial<Photo>): void {
    this.photos = this.photos.map((photo) => (photo.picture === picture ? { ...photo, ...changes } : photo));
  }

  private async save(photo: string, isIn: boolean): Promise<boolean> {
    this.unsaved++;
    const [now, before] = isIn ? [photo, ''] : ['', photo];
    const isSaved = await this.mutationQueue.mutate('albumPhoto', photoKey(photo), now, before);
    runInAction(() => this.unsaved--);
    return isSaved;
  }
}

/** Brings a photo of the phone's to the back end, by its path here: without a line it waits, also for the app's next run. */
export const albumPhotoSubmission: SubmissionKind<string, string> = {
  name: 'album_photo',
  async send({ openMedia }, picture) {
    await untilReachable(0);
    return uploadImage(await openMedia(picture), 'profile');
  },
  // As long as the album doesn't name it, a second file does no harm.
  findExisting: async () => undefined,
  onSuccess: (services, picture, stored) => privateAlbumOf(services).onUploaded(picture, stored),
  rollback: (services, picture) => privateAlbumOf(services).onFailed(picture),
  onUnconfirmed: () => showToast(t('albumPhotoNotSaved')),
  onAbandoned: () => showToast(t('albumPhotoNotSaved')),
};

export const privateAlbumOf = sessionScoped((services) => new PrivateAlbum(services));

export const usePrivateAlbum = sessionHook(privateAlbumOf);
