import { apiEnvironment } from '@/api/client/environment';
import { ThirdSts } from '@/api/client/third';
import { serverNow } from '@/device/serverClock';

/** A temporary credential for uploading files from the phone directly to the object store. */
export interface ObjectStoreCredential {
  accessKeyId: string;
  /** The key for signing requests. The key itself is never sent. */
  accessKeySecret: string;
  securityToken: string;
  /** A date in ISO 8601 format. */
  expiration: string;
}

/** Returns the stored credential, or fetches a new one if the stored one has expired or is incomplete. */
export async function credentialsFromStore(): Promise<ObjectStoreCredential> {
  const { store } = apiEnvironment();
  const stored = {
    accessKeyId: store.getString('oss_key_id'),
    accessKeySecret: store.getString('oss_key_secret'),
    expiration: store.getString('oss_expiration'),
    securityToken: store.getString('oss_security_token'),
  };
  if (Object.values(stored).every(Boolean) && serverNow() <= Date.parse(stored.expiration)) return stored;
  const fresh = await ThirdSts.getAliCredential();
  if (!fresh) throw new Error('No credential for the object store');
  return fresh;
}

/** Makes the next upload fetch a new credential. */
export function discardCredential(): void {
  apiEnvironment().store.setString('oss_expiration', '');
}
