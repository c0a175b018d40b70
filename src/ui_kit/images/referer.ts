import { webDomain } from '@/app/addresses';
import { appVersion } from '@/device/info';

/** The object store gives its pictures to the app only: each request names version and user. */
export function buildReferer(userId: number, version = appVersion): string {
  return `https://android-${version.replaceAll('.', '')}.${webDomain}?userId=${userId}`;
}
