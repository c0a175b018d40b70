import { createHmac, timingSafeEqual } from 'node:crypto';
import { type Clock, HOUR } from '../clock';

export interface Credential {
  accessKeyId: string;
  accessKeySecret: string;
  securityToken: string;
  expiration: number;
}

/**
 * Credentials with which a user can upload files for an hour. They aren't stored: their parts are calculated
 * from the server's secret, the user and the expiration.
 */
export class UploadCredentials {
  constructor(
    private readonly serverSecret: Buffer,
    private readonly now: Clock,
  ) {}

  issue(userId: number): Credential {
    const expiration = this.now() + HOUR;
    const accessKeyId = `STS.${userId}.${expiration}`;
    return {
      accessKeyId,
      accessKeySecret: this.secretOf(accessKeyId),
      securityToken: this.tokenOf(accessKeyId),
      expiration,
    };
  }

  /** Returns the owner and the secret of a credential, or undefined if it is invalid or has expired. */
  check(accessKeyId: string, securityToken: string): { userId: number; secret: string } | undefined {
    const [, userId, expiration] = accessKeyId.match(/^STS\.(\d+)\.(\d+)$/) ?? [];
    const isGenuine = isSameText(this.tokenOf(accessKeyId), securityToken);
    if (!isGenuine || Number(expiration) < this.now()) return undefined;
    return { userId: Number(userId), secret: this.secretOf(accessKeyId) };
  }

  private tokenOf(accessKeyId: string): string {
    return this.hmac(`token ${accessKeyId}`).toString('base64');
  }

  private secretOf(accessKeyId: string): string {
    return this.hmac(`secret ${accessKeyId}`).toString('base64url');
  }

  private hmac(text: string): Buffer {
    return createHmac('sha256', this.serverSecret).update(text).digest();
  }
}

/** Compares signatures in constant time, so that attackers can't guess them character by character. */
export function isSameText(a: string, b: string): boolean {
  const left = Buffer.from(a);
  const right = Buffer.from(b);
  return left.length === right.length && timingSafeEqual(left, right);
}
