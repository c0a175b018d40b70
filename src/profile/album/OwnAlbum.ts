import { compareStructural, makeAutoObservable, reaction, runInAction } from 'mobx';
import { untilReachable } from '@/api/client/untilReachable';
import type { Services } from '@/app/services';
import { sessionHook, sessionScoped } from '@/app/session/sessionScoped';
import { persistedValueAt } from '@/app/stores/PersistedValue';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import { photoKey } from '@/app/sync/photoKey';
import type { SubmissionKind } from '@/app/sync/SubmissionKind';
import { submissionsOf } from '@/app/sync/Submissions';
import { t } from '@/app/texts/texts';
import { uploadImage } from '@/media/upload/uploadImage';
import { showToast } from '@/ui_kit/feedback/overlay';
import { showAndReportError } from '@/ui_kit/feedback/showAndReportError';
import { AlbumChanges } from './AlbumChanges';
import { PhotoOrigins } from './PhotoOrigins';

export interface AlbumPhoto {
  /** The picture to show: a path on this phone if the photo was added here, otherwise its URL. */
  picture: string;
  /** Undefined until the photo has been uploaded. */
  serverPath?: string;
  hasFailed?: boolean;
}

/**
 * The private album of the signed-in user. `HomeAlbum` shows any user's album on their page. Each photo is
 * uploaded and saved separately, even after the page has been closed. The user can retry each failed photo.
 */
export class OwnAlbum {
  photos: readonly AlbumPhoto[] = [];
  private pendingRequests = 0;
  private readonly origins: PhotoOrigins;
  private readonly changes: AlbumChanges;

  constructor(private readonly services: Services) {
    this.origins = new PhotoOrigins(services);
    this.changes = new AlbumChanges(mutationQueueOf(services));
    const key = services.currentUser.unsentKey('album_photos');
    const notUploaded = persistedValueAt<string[]>(services, key, []);
    // Pending uploads continue automatically. The others have failed in an earlier run of the app.
    const isUploadPending = (picture: string) =>
      submissionsOf(services).isPending(albumPhotoSubmission.name, picture);
    this.photos = notUploaded.initialValue.map((picture) => ({
      picture,
      hasFailed: !isUploadPending(picture),
    }));
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
    reaction(() => this.notUploadedPictures, notUploaded.save, { equals: compareStructural });
    this.changes.onAdded(this.showAdded);
  }

  get isSaving(): boolean {
    return this.pendingRequests > 0;
  }

  /** Shows the server's list of photos, but keeps the changes that the user has made since the request. */
  merge(serverPaths: readonly string[], requestedAt: number): void {
    const serverKeys = new Set(serverPaths.map(photoKey));
    const isInAlbum = (path: string) => {
      const latestChange = this.changes.latest(path, requestedAt);
      return latestChange ? latestChange === 'added' : serverKeys.has(photoKey(path));
    };
    const onServer = serverPaths.filter(isInAlbum).map((path) => ({ picture: path, serverPath: path }));
    const onlyHere = this.photos.filter(
      ({ serverPath }) => !serverPath || (!serverKeys.has(photoKey(serverPath)) && isInAlbum(serverPath)),
    );
    this.photos = [...onServer, ...onlyHere];
  }

  /** Adds a photo from this phone, unless the album already contains it. */
  async add(picture: string): Promise<void> {
    const isSamePhoto = (photo: AlbumPhoto) =>
      photo.picture === picture ||
      (photo.serverPath !== undefined && this.origins.includes(photo.serverPath, picture));
    const existing = this.photos.find(isSamePhoto);
    if (existing?.hasFailed) return this.retry(picture);
    if (existing) return;
    this.photos = [...this.photos, { picture }];
    await this.upload(picture);
  }

  retry(picture: string): Promise<void> {
    this.patch(picture, { hasFailed: false });
    return this.upload(picture);
  }

  async onUploaded(picture: string, serverPath: string): Promise<void> {
    // Ignore the upload if the user has removed the photo in the meantime.
    if (!this.photos.some((photo) => photo.picture === picture)) return;
    this.origins.add(serverPath, picture);
    this.patch(picture, { serverPath });
    const isSaved = await this.countPending(this.changes.add(serverPath));
    if (!isSaved) this.patch(picture, { serverPath: undefined, hasFailed: true });
  }

  onFailed(picture: string): void {
    this.patch(picture, { hasFailed: true });
  }

  /** Removes a photo. If the server refuses, the photo returns to its place. */
  async remove(picture: string): Promise<void> {
    const { photos } = this;
    // Compare photos by key, because a photo's URL may have been signed again while the user was confirming
    // the removal.
    const removed = photos.find((photo) => photoKey(photo.picture) === photoKey(picture));
    if (!removed) return;
    this.photos = photos.filter((photo) => photo !== removed);
    const { serverPath } = removed;
    if (!serverPath) {
      submissionsOf(this.services).forget(albumPhotoSubmission, picture);
      return;
    }
    const isSaved = await this.countPending(this.changes.remove(serverPath));
    if (isSaved) return;
    runInAction(() => {
      const others = this.photos.filter((photo) => photo.serverPath !== serverPath);
      this.photos = others.toSpliced(photos.indexOf(removed), 0, removed);
    });
  }

  private get notUploadedPictures(): string[] {
    return this.photos.filter(({ serverPath }) => !serverPath).map(({ picture }) => picture);
  }

  /** Shows an added photo, unless `add` has already done so. An earlier run of the app may have uploaded it. */
  private showAdded(serverPath: string): void {
    const key = photoKey(serverPath);
    const isShown = this.photos.some((photo) => photo.serverPath && photoKey(photo.serverPath) === key);
    if (!isShown) this.photos = [...this.photos, { picture: serverPath, serverPath }];
  }

  private async upload(picture: string): Promise<void> {
    try {
      await this.countPending(submissionsOf(this.services).submit(albumPhotoSubmission, picture));
    } catch (error) {
      // The photo has a retry button, but the user may have left the page. Show a message as well.
      showAndReportError(error, this.services.reportError, 'albumPhotoNotSaved');
    }
  }

  private patch(picture: string, changes: Partial<AlbumPhoto>): void {
    this.photos = this.photos.map((photo) => (photo.picture === picture ? { ...photo, ...changes } : photo));
  }

  private async countPending<Result>(request: Promise<Result>): Promise<Result> {
    this.pendingRequests++;
    try {
      return await request;
    } finally {
      runInAction(() => this.pendingRequests--);
    }
  }
}

/**
 * Uploads a photo, given its path on this phone. If the phone is offline, the upload waits for a connection,
 * even if the app is restarted meanwhile.
 */
export const albumPhotoSubmission: SubmissionKind<string, string> = {
  name: 'album_photo',
  async send({ currentUser, openMedia }, picture) {
    const { signal } = currentUser.session;
    await untilReachable(0);
    // Another user may have logged in since.
    signal.throwIfAborted();
    return uploadImage(await openMedia(picture), 'profile');
  },
  // A second upload of the same file does no harm, because only `onSuccess` adds the photo to the album.
  findExisting: async () => undefined,
  onSuccess: (services, picture, serverPath) => ownAlbumOf(services).onUploaded(picture, serverPath),
  rollback: (services, picture) => ownAlbumOf(services).onFailed(picture),
  onUnanswered: () => showToast(t('albumPhotoNotSaved')),
  onAbandoned: () => showToast(t('albumPhotoNotSaved')),
};

export const ownAlbumOf = sessionScoped((services) => new OwnAlbum(services));

export const useOwnAlbum = sessionHook(ownAlbumOf);
