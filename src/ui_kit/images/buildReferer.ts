import { webDomain } from '@/app/addresses';
import { appVersion } from '@/device/info';

/** Returns the `Referer` header that the object store requires, with the app's version and the user's id. */
export function buildReferer(userId: number, version = appVersion): string {
  return `https://android-${version.replaceAll('.', '')}.${webDomain}?userId=${userId}`;
}
