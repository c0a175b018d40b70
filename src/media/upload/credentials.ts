import { apiEnvironment } from '@/api/client/environment';
import { ThirdSts } from '@/api/client/third';
import { serverNow } from '@/device/serverClock';

/** Lets the phone upload by itself for a while. */
export interface ObjectStoreCredential {
  accessKeyId: string;
  /** Signs the requests; never sent. */
  accessKeySecret: string;
  securityToken: string;
  /** ISO 8601. */
  expiration: string;
}

/** The stored credential, or a new one when it has expired or can't be read. */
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

/** The next upload fetches a new one. */
export function forgetCredentials(): void {
  apiEnvironment().store.setString('oss_expiration', '');
}
