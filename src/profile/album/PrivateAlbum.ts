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

interface AlbumPhoto {
  /**
   * Identifies the tile and is shown in it: a path on this phone if the photo was added here, else a web
   * address.
   */
  picture: string;
  /** Undefined until the photo has been uploaded. */
  serverPath?: string;
  hasFailed?: boolean;
}

/** Larger than any album. */
const MAX_STORED_ORIGINS = 30;

/**
 * Identifies the file on this phone from which a photo was uploaded, so that the user can't add it twice. The
 * path's prefix is left out: files whose full path is stored are never cleaned up.
 */
const originOf = (stored: string, picture: string) =>
  `${photoKey(stored)} ${picture.slice(picture.indexOf(':') + 1)}`;

/**
 * The private album of the signed-in user. Each photo is uploaded and saved separately, also after the page
 * has been closed. If one fails, the user can retry it, and the others aren't affected.
 */
export class PrivateAlbum {
  photos: readonly AlbumPhoto[] = [];
  private pendingCount = 0;
  private readonly mutationQueue: MutationQueue;

  constructor(private readonly services: Services) {
    this.mutationQueue = mutationQueueOf(services);
    const unsaved = persistedValueAt<string[]>(services, services.currentUser.unsentKey('album_photos'), []);
    const isPending = (picture: string) =>
      submissionsOf(services).isPending(albumPhotoSubmission.name, picture);
    this.photos = unsaved.initialValue.map((picture) => ({ picture, hasFailed: !isPending(picture) }));
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
    const unsavedPictures = () =>
      this.photos.filter(({ serverPath }) => !serverPath).map(({ picture }) => picture);
    reaction(unsavedPictures, unsaved.save, { equals: compareStructural });
    this.mutationQueue.subscribe('albumPhoto', this.onSaved);
  }

  get isSaving(): boolean {
    return this.pendingCount > 0;
  }

  /** Merges a response with the photos that the user has added or removed since its request. */
  merge(serverPaths: readonly string[], requestedAt: number): void {
    const isInAlbum = (path: string, serverValue: string) =>
      this.mutationQueue.reconcile('albumPhoto', photoKey(path), serverValue, requestedAt) !== '';
    const confirmed = serverPaths.filter((path) => isInAlbum(path, path));
    const confirmedKeys = new Set(confirmed.map(photoKey));
    const unconfirmed = this.photos.filter(
      ({ serverPath }) =>
        !serverPath || (!confirmedKeys.has(photoKey(serverPath)) && isInAlbum(serverPath, '')),
    );
    this.photos = [
      ...confirmed.map((path): AlbumPhoto => ({ picture: path, serverPath: path })),
      ...unconfirmed,
    ];
  }

  /** Adds a photo from this phone, unless the album already contains it. */
  async add(picture: string): Promise<void> {
    const { origins } = this;
    const existing = this.photos.find(
      (photo) =>
        photo.picture === picture ||
        (photo.serverPath && origins.includes(originOf(photo.serverPath, picture))),
    );
    if (existing) return existing.hasFailed ? this.retry(picture) : undefined;
    this.photos = [...this.photos, { picture }];
    return this.upload(picture);
  }

  retry(picture: string): Promise<void> {
    this.patch(picture, { hasFailed: false });
    return this.upload(picture);
  }

  async onUploaded(picture: string, serverPath: string): Promise<void> {
    // The user may have removed the photo during the upload.
    if (!this.photos.some((photo) => photo.picture === picture)) return;
    const origins = [...this.origins, originOf(serverPath, picture)].slice(-MAX_STORED_ORIGINS);
    void this.services.store.setStringList(this.originsKey, origins);
    this.patch(picture, { serverPath });
    if (!(await this.saveChange(serverPath, true)))
      this.patch(picture, { serverPath: undefined, hasFailed: true });
  }

  onFailed(picture: string): void {
    this.patch(picture, { hasFailed: true });
  }

  /** Removes a photo. If the server refuses, the photo returns to its place. */
  async remove(picture: string): Promise<void> {
    const { photos } = this;
    // The photo's address may have got a new signature while the user was confirming the removal.
    const removed = photos.find((photo) => photoKey(photo.picture) === photoKey(picture));
    if (!removed) return;
    this.photos = photos.filter((photo) => photo !== removed);
    const { serverPath } = removed;
    if (!serverPath) submissionsOf(this.services).forget(albumPhotoSubmission, picture);
    if (!serverPath || (await this.saveChange(serverPath, false))) return;
    runInAction(() => {
      const others = this.photos.filter((photo) => photo.serverPath !== serverPath);
      this.photos = others.toSpliced(photos.indexOf(removed), 0, removed);
    });
  }

  private get origins(): string[] {
    return this.services.store.getStringList(this.originsKey);
  }

  private get originsKey() {
    return this.services.currentUser.userKey('_album_origins');
  }

  /** Shows photos whose saving is pending since an earlier run of the app. */
  private onSaved(key: string, serverPath: string): void {
    const isShown = this.photos.some((photo) => photo.serverPath && photoKey(photo.serverPath) === key);
    if (serverPath && !isShown) this.photos = [...this.photos, { picture: serverPath, serverPath }];
  }

  private async upload(picture: string): Promise<void> {
    this.pendingCount++;
    try {
      await submissionsOf(this.services).submit(albumPhotoSubmission, picture);
    } catch (error) {
      // The user may have left the page, and wouldn't see the photo's retry button.
      showAndReportError(error, this.services.reportError, 'albumPhotoNotSaved');
    } finally {
      runInAction(() => this.pendingCount--);
    }
  }

  private patch(picture: string, changes: Partial<AlbumPhoto>): void {
    this.photos = this.photos.map((photo) => (photo.picture === picture ? { ...photo, ...changes } : photo));
  }

  private async saveChange(serverPath: string, isAdded: boolean): Promise<boolean> {
    this.pendingCount++;
    const [value, previousValue] = isAdded ? [serverPath, ''] : ['', serverPath];
    const isSaved = await this.mutationQueue.mutate('albumPhoto', photoKey(serverPath), value, previousValue);
    runInAction(() => this.pendingCount--);
    return isSaved;
  }
}

/**
 * Uploads a photo, given its path on this phone. Offline, it waits for a connection, also over a restart of
 * the app.
 */
export const albumPhotoSubmission: SubmissionKind<string, string> = {
  name: 'album_photo',
  async send({ openMedia }, picture) {
    await untilReachable(0);
    return uploadImage(await openMedia(picture), 'profile');
  },
  // Uploading a file twice does no harm: only photos that are saved afterwards appear in the album.
  findExisting: async () => undefined,
  onSuccess: (services, picture, serverPath) => privateAlbumOf(services).onUploaded(picture, serverPath),
  rollback: (services, picture) => privateAlbumOf(services).onFailed(picture),
  onUnconfirmed: () => showToast(t('albumPhotoNotSaved')),
  onAbandoned: () => showToast(t('albumPhotoNotSaved')),
};

export const privateAlbumOf = sessionScoped((services) => new PrivateAlbum(services));

export const usePrivateAlbum = sessionHook(privateAlbumOf);
