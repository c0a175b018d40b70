import type { Clock } from '../clock';
import { invalidArgument } from '../gateway/errors';
import { webOrigins } from '../settings';
import { secretOf } from '../storage/secretOf';
import type { Collection, Store } from '../storage/store';
import { UploadCredentials } from './uploadCredentials';
import { UrlSignatures } from './urlSignatures';

/**
 * An uploaded file. `Media.objects` stores it under its path: the bucket's name, a slash, and the file's
 * name.
 */
export interface StoredObject {
  owner: number;
  contentType: string;
  size: number;
  review: 'waiting' | 'approved' | 'refused';
  /** The file needs a signed URL even if it is approved: for example a photo in a private album. */
  restricted?: boolean;
  /** For a snap (a picture that can be seen once): when its receiver finished downloading it. */
  fetchedAt?: number;
}

export const uploadBucket = 'quon-audit-test';
export const chatBucket = 'quon-im';
/** Files of the demo community. They are public and need no review. */
export const seedBucket = 'seed';

export const isSeedFile = (path: string) => /^seed\/\w+\/[\w-]+\.(jpg|mp4|m4a)$/.test(path);

/**
 * Widths in pixels, for phones with the highest resolution: `icon` for lists and the map, `preview` for small
 * previews, and `screen` for pictures that are as wide as the screen.
 */
export const pictureWidths = { icon: 150, preview: 300, screen: 750 };

/** Manages uploaded files: their URLs, their owners, and who may use them. */
export class Media {
  readonly objects: Collection<StoredObject>;
  readonly credentials: UploadCredentials;
  readonly signatures: UrlSignatures;

  constructor(store: Store, now: Clock) {
    this.objects = store.collection('objects');
    const secret = secretOf(store, 'media');
    this.credentials = new UploadCredentials(secret, now);
    this.signatures = new UrlSignatures(secret, now);
  }

  /**
   * Returns the URL of an object for this viewer, or an empty string if `path` is empty. If the viewer may
   * not open the object yet, the URL has no signature. If `width` is given, the URL returns a smaller version
   * of the picture.
   */
  urlOf(path: string, viewer: number, width = 0): string {
    if (!path) return '';
    const [bucket, key] = splitPath(path);
    if (bucket === seedBucket) {
      // Portraits and logos of the demo community are small files, so they aren't scaled down.
      const isSmall = /^(faces|logos)\//.test(key);
      return withScaling(`${webOrigins.approved}/${path}`, isSmall ? 0 : width);
    }
    const object = this.objects.get(path);
    const isApproved = object?.review === 'approved';
    // Before the approval, only the owner can open the file.
    const needsSignature = isApproved ? object.restricted : object?.owner === viewer;
    if (needsSignature) return this.signedUrlOf(path, viewer, width);
    return withScaling(`${isApproved ? webOrigins.approved : webOrigins.underReview}/${key}`, width);
  }

  /**
   * The URL of a blurred version, for viewers who may not see the picture. It
   * contains the encrypted path, so that the URL doesn't reveal the original.
   */
  blurredUrlOf(path: string): string {
    if (!path) return '';
    return `${webOrigins.approved}/blurred/${this.signatures.encryptPath(path)}.jpg`;
  }

  /** Makes files require a signed URL, even if they are approved. */
  restrict(paths: string[]): void {
    for (const path of paths) this.setRestricted(path, true);
  }

  /** Reverts `restrict`, so that everybody can open the files once they are approved. */
  unrestrict(paths: string[]): void {
    for (const path of paths) this.setRestricted(path, false);
  }

  /**
   * Returns a signed URL. It works only while this viewer may open the object, and expires after a few hours,
   * because the viewer could pass it on.
   */
  signedUrlOf(path: string, viewer: number, width = 0): string {
    const [bucket, key] = splitPath(path);
    const webOrigin = this.isApproved(path) ? webOrigins.approved : webOrigins.underReview;
    const origin = bucket === chatBucket ? webOrigins.chatMedia : webOrigin;
    const query = this.signatures.signedQuery(path, viewer, width > 0 ? scalingTo(width) : undefined);
    return `${origin}/${key}?${query}`;
  }

  /** Converts a URL or path from the app to the path in the object store ("bucket/key"). */
  pathOf(reference: string): string {
    if (!reference.startsWith('http') || !URL.canParse(reference)) return reference;
    const { origin, pathname } = new URL(reference);
    const key = pathname.slice(1);
    if (key.startsWith(`${seedBucket}/`)) return key;
    // The URL of a blurred picture contains the encrypted path of the original. Don't decrypt the path here,
    // because users with this URL may not open the original.
    return `${origin === webOrigins.chatMedia ? chatBucket : uploadBucket}/${key}`;
  }

  /** Returns the path of a file for a profile, post or message. Throws an error if the user can't use it. */
  claim(reference: string, userId: number): string {
    const path = this.pathOf(reference);
    if (this.objects.get(path)?.review === 'refused')
      throw invalidArgument('这张图片未通过审核，请换一张', 'This photo wasn’t approved. Choose another one');
    if (!path || this.isOwn(path, userId)) return path;
    throw invalidArgument('图片上传失败，请重新选择', 'Photo upload failed. Choose it again');
  }

  /** Whether the file belongs to this user, or to the demo community. */
  isOwn(path: string, userId: number | undefined): boolean {
    return isSeedFile(path) || (userId !== undefined && this.objects.get(path)?.owner === userId);
  }

  /** Whether a user can show this file to others. False if it is rejected, under review or private. */
  isShareable(path: string): boolean {
    return this.isApproved(path) && !this.objects.get(path)?.restricted;
  }

  isApproved(path: string): boolean {
    return isSeedFile(path) || this.objects.get(path)?.review === 'approved';
  }

  private setRestricted(path: string, restricted: boolean): void {
    const object = this.objects.get(path);
    if (object && object.restricted !== restricted) this.objects.put(path, { ...object, restricted });
  }
}

export function splitPath(path: string): [bucket: string, key: string] {
  const slash = path.indexOf('/');
  return [path.slice(0, slash), path.slice(slash + 1)];
}

/** The instruction for the object store to scale a picture down. */
const scalingTo = (width: number): string => `image/resize,w_${width}`;

/** Makes the URL of a picture return a version with this width, or the original if `width` is 0. */
const withScaling = (url: string, width: number): string =>
  width > 0 ? `${url}?x-oss-process=${encodeURIComponent(scalingTo(width))}` : url;
