import type { Services } from '@/app/services';
import { photoKey } from '@/app/sync/photoKey';

/** Must be higher than the maximum number of photos in an album. */
const MAX_ORIGINS = 30;

/**
 * Maps each photo in the private album to its original on this phone, so that the user can't add the same
 * file twice.
 */
export class PhotoOrigins {
  constructor(private readonly services: Pick<Services, 'store' | 'currentUser'>) {}

  includes(serverPath: string, localPath: string): boolean {
    return this.stored.includes(originOf(serverPath, localPath));
  }

  add(serverPath: string, localPath: string): void {
    const origins = [...this.stored, originOf(serverPath, localPath)].slice(-MAX_ORIGINS);
    void this.services.store.setStringList(this.key, origins);
  }

  private get stored(): string[] {
    return this.services.store.getStringList(this.key);
  }

  private get key() {
    return this.services.currentUser.userKey('_album_origins');
  }
}

/**
 * Leaves out the prefix "local:" of the local path. With this prefix, the entry would count as a reference,
 * and the app would never delete the file.
 */
function originOf(serverPath: string, localPath: string): string {
  const pathWithoutPrefix = localPath.slice(localPath.indexOf(':') + 1);
  return `${photoKey(serverPath)} ${pathWithoutPrefix}`;
}
