import { createCipheriv, createDecipheriv, createHmac, timingSafeEqual } from 'node:crypto';
import { type Clock, hour } from '../clock';
import { invalidArgument } from '../gateway/errors';
import { webAddress } from '../settings';
import { secretOf } from '../storage/secretOf';
import type { Collection, Store } from '../storage/store';

/** An uploaded file, known by its object path: the bucket's name, a slash, and the key. */
export interface StoredObject {
  owner: number;
  contentType: string;
  size: number;
  review: 'waiting' | 'approved' | 'refused';
  /** Readable only with a signature even when approved: photographs of private albums. */
  restricted?: boolean;
  /** When somebody else had fetched all of a burn-after-reading picture. */
  fetchedAt?: number;
}

export interface Credential {
  accessKeyId: string;
  accessKeySecret: string;
  securityToken: string;
  expiration: number;
}

export const uploadBucket = 'quon-audit-test';
export const chatBucket = 'quon-im';
/** Photographs that came with the seed data; everybody's, and approved from the start. */
export const seedBucket = 'seed';

export const isSeedFile = (path: string) => /^seed\/\w+\/[\w-]+\.(jpg|mp4|m4a)$/.test(path);

/** Knows every uploaded file, under which address who may see it, and who may upload. */
export class Media {
  readonly objects: Collection<StoredObject>;
  private readonly secret: Buffer;

  constructor(
    store: Store,
    private readonly now: Clock,
  ) {
    this.objects = store.collection('objects');
    this.secret = secretOf(store, 'media');
  }

  /**
   * The address under which a viewer gets an object, or an empty text for none. A picture under review
   * opens only for whoever uploaded it: the others get its address without a signature.
   */
  address(path: string, viewer: number, width = 0): string {
    if (!path) return '';
    const [bucket, key] = splitPath(path);
    // Portraits and logos of the seed are small as they are.
    const isSmall = /^seed\/(faces|logos)\//.test(path);
    const process = width > 0 && !isSmall ? `image/resize,w_${width}` : '';
    if (bucket === seedBucket) return withQuery(`${webAddress.approved}/${path}`, process);
    const object = this.objects.get(path);
    const approved = object?.review === 'approved';
    const address = `${approved ? webAddress.approved : webAddress.underReview}/${key}`;
    const open = approved ? object.restricted : object?.owner === viewer;
    return open ? this.sign(path, viewer, width) : withQuery(address, process);
  }

  /** The same picture for those who may not see it: blurred here, so that there is nothing to uncover. */
  blurredAddress(path: string): string {
    if (!path) return '';
    const iv = this.hmac(path).subarray(0, 16);
    const cipher = createCipheriv('aes-256-ctr', this.secret, iv);
    const name = Buffer.concat([iv, cipher.update(path, 'utf8'), cipher.final()]).toString('base64url');
    return `${webAddress.approved}/blurred/${name}.jpg`;
  }

  /** The object behind a blurred address; its name is the part between "blurred/" and ".jpg". */
  pathOfBlurred(name: string): string | undefined {
    const bytes = Buffer.from(name, 'base64url');
    const iv = bytes.subarray(0, 16);
    if (iv.length < 16) return undefined;
    const cipher = createDecipheriv('aes-256-ctr', this.secret, iv);
    const path = Buffer.concat([cipher.update(bytes.subarray(16)), cipher.final()]).toString('utf8');
    return this.hmac(path).subarray(0, 16).equals(iv) ? path : undefined;
  }

  /** Keeps photographs for those who are given a signed address, also once they are approved. */
  restrict(paths: string[]): void {
    for (const path of paths) {
      const object = this.objects.get(path);
      if (object && !object.restricted) this.objects.put(path, { ...object, restricted: true });
    }
  }

  /**
   * An address that opens an object as long as this viewer may see it, and for some two hours at most: he could pass it
   * on. It stays the same for an hour, so that caches work.
   */
  sign(path: string, viewer: number, width = 0): string {
    const [bucket, key] = splitPath(path);
    const approved = this.objects.get(path)?.review === 'approved';
    const host = approved ? webAddress.approved : webAddress.underReview;
    const expires = String(((Math.floor(this.now() / hour) + 3) * hour) / 1000);
    const process = width > 0 ? `image/resize,w_${width}` : '';
    const query = new URLSearchParams({ 'x-oss-expires': expires, 'x-oss-viewer': String(viewer) });
    if (process) query.set('x-oss-process', process);
    query.set('x-oss-signature', this.signature(path, query));
    return `${bucket === chatBucket ? webAddress.chatMedia : host}/${key}?${query}`;
  }

  /** For whom an address' query was signed here; nobody if it wasn't for this object, or has expired. */
  viewerOf(path: string, query: URLSearchParams): number | undefined {
    const isSigned = sameText(this.signature(path, query), query.get('x-oss-signature') ?? '');
    const isOver = Number(query.get('x-oss-expires')) * 1000 <= this.now();
    return isSigned && !isOver ? Number(query.get('x-oss-viewer')) : undefined;
  }

  /** The object that a client means. It names one by its path or by an address under which it may see it. */
  pathOf(reference: string): string {
    if (!reference.startsWith('http') || !URL.canParse(reference)) return reference;
    const { origin, pathname } = new URL(reference);
    const key = pathname.slice(1);
    // A blurred address names no object: it would uncover what it hides.
    if (key.startsWith(`${seedBucket}/`)) return key;
    return `${origin === webAddress.chatMedia ? chatBucket : uploadBucket}/${key}`;
  }

  /** The object that a user puts into a profile, post or message: their own, or one of the seed data. */
  claim(reference: string, userId: number): string {
    const path = this.pathOf(reference);
    if (this.objects.get(path)?.review === 'refused')
      throw invalidArgument('这张图片未通过审核，请换一张', 'This photo wasn’t approved. Choose another one');
    if (!path || this.isOwn(path, userId)) return path;
    throw invalidArgument('图片上传失败，请重新选择', 'Photo upload failed. Choose it again');
  }

  /** Whether a file is there, and this user's to give. */
  isOwn(path: string, userId: number | undefined): boolean {
    return isSeedFile(path) || (userId !== undefined && this.objects.get(path)?.owner === userId);
  }

  /** Whether others can open it once its owner has given it to them: not what was refused, taken back or still waits. */
  isPresentable(path: string): boolean {
    if (path.startsWith(`${chatBucket}/`)) return !this.objects.get(path)?.restricted;
    return this.isApproved(path) && !this.objects.get(path)?.restricted;
  }

  isApproved(path: string): boolean {
    return isSeedFile(path) || this.objects.get(path)?.review === 'approved';
  }

  /** Lets a user upload for an hour. It holds all that is needed to check it, so nothing has to be kept. */
  issueCredential(userId: number): Credential {
    const expiration = this.now() + hour;
    const accessKeyId = `STS.${userId}.${expiration}`;
    const securityToken = this.hmac(`token ${accessKeyId}`).toString('base64');
    return { accessKeyId, accessKeySecret: this.secretOf(accessKeyId), securityToken, expiration };
  }

  /** Whose credential this is and what it signs with; undefined for one that wasn't issued here or is over. */
  checkCredential(
    accessKeyId: string,
    securityToken: string,
  ): { userId: number; secret: string } | undefined {
    const [, userId, expiration] = accessKeyId.match(/^STS\.(\d+)\.(\d+)$/) ?? [];
    const genuine = sameText(this.hmac(`token ${accessKeyId}`).toString('base64'), securityToken);
    if (!genuine || Number(expiration) < this.now()) return undefined;
    return { userId: Number(userId), secret: this.secretOf(accessKeyId) };
  }

  /** A short word for a text, which nobody else can find. */
  seal(text: string): string {
    return this.hmac(`seal ${text}`).toString('base64url').slice(0, 16);
  }

  private secretOf(accessKeyId: string): string {
    return this.hmac(`secret ${accessKeyId}`).toString('base64url');
  }

  private signature(path: string, query: URLSearchParams): string {
    const signed = ['x-oss-expires', 'x-oss-viewer', 'x-oss-process'].map((name) => query.get(name) ?? '');
    return this.hmac(['read', path, ...signed].join('\n')).toString('base64url');
  }

  private hmac(text: string): Buffer {
    return createHmac('sha256', this.secret).update(text).digest();
  }
}

function splitPath(path: string): [bucket: string, key: string] {
  const slash = path.indexOf('/');
  return [path.slice(0, slash), path.slice(slash + 1)];
}

export function sameText(a: string, b: string): boolean {
  const [left, right] = [Buffer.from(a), Buffer.from(b)];
  return left.length === right.length && timingSafeEqual(left, right);
}

const withQuery = (address: string, process: string) =>
  process ? `${address}?x-oss-process=${encodeURIComponent(process)}` : address;
