import { createCipheriv, createDecipheriv, createHmac } from 'node:crypto';
import { type Clock, HOUR, SECOND } from '../clock';
import { isSameText } from './uploadCredentials';

const IV_BYTES = 16;

/** Signs and encrypts parts of URLs, so that nobody can invent a URL that gives access to other content. */
export class UrlSignatures {
  constructor(
    private readonly serverSecret: Buffer,
    private readonly now: Clock,
  ) {}

  /**
   * Returns the signed query of a URL for this viewer. It expires after two to three hours, and stays the
   * same for an hour, so that the app can cache the file. `scaling` is an instruction to scale a picture
   * down.
   */
  signedQuery(path: string, viewer: number, scaling?: string): URLSearchParams {
    const expires = ((Math.floor(this.now() / HOUR) + 3) * HOUR) / SECOND;
    const query = new URLSearchParams({ 'x-oss-expires': String(expires), 'x-oss-viewer': String(viewer) });
    if (scaling) query.set('x-oss-process', scaling);
    query.set('x-oss-signature', this.signature(path, query));
    return query;
  }

  /** The viewer for whom a URL was signed. Undefined if the signature is wrong or has expired. */
  viewerOf(path: string, query: URLSearchParams): number | undefined {
    const isSigned = isSameText(this.signature(path, query), query.get('x-oss-signature') ?? '');
    const hasExpired = Number(query.get('x-oss-expires')) * SECOND <= this.now();
    return isSigned && !hasExpired ? Number(query.get('x-oss-viewer')) : undefined;
  }

  /** Returns a short signature of a string. */
  sealOf(text: string): string {
    return this.hmac(`seal ${text}`).toString('base64url').slice(0, 16);
  }

  /** Encrypts a path for a URL. The same path always gives the same URL, so that the app can cache the file. */
  encryptPath(path: string): string {
    const iv = this.ivFor(path);
    const cipher = createCipheriv('aes-256-ctr', this.serverSecret, iv);
    return Buffer.concat([iv, cipher.update(path, 'utf8'), cipher.final()]).toString('base64url');
  }

  /** Returns undefined if the text doesn't come from `encryptPath`. */
  decryptPath(encrypted: string): string | undefined {
    const bytes = Buffer.from(encrypted, 'base64url');
    const iv = bytes.subarray(0, IV_BYTES);
    if (iv.length < IV_BYTES) return undefined;
    const cipher = createDecipheriv('aes-256-ctr', this.serverSecret, iv);
    const path = Buffer.concat([cipher.update(bytes.subarray(IV_BYTES)), cipher.final()]).toString('utf8');
    return this.ivFor(path).equals(iv) ? path : undefined;
  }

  /** The initialization vector depends on the path, so it also proves that the encrypted path is genuine. */
  private ivFor(path: string): Buffer {
    return this.hmac(path).subarray(0, IV_BYTES);
  }

  private signature(path: string, query: URLSearchParams): string {
    const signed = ['x-oss-expires', 'x-oss-viewer', 'x-oss-process'].map((name) => query.get(name) ?? '');
    return this.hmac(['read', path, ...signed].join('\n')).toString('base64url');
  }

  private hmac(text: string): Buffer {
    return createHmac('sha256', this.serverSecret).update(text).digest();
  }
}
