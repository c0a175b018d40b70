import type { TextStorage } from './storage/TextStorage';

/**
 * The browser's version of the app's native functions: an id for this installation, and the size of the
 * memory.
 */
export class NativeBridge {
  private androidId: Promise<string> | undefined;

  constructor(private readonly storage: TextStorage) {}

  /**
   * Called when the user has accepted the privacy terms. Native apps may then start their SDKs. A browser has
   * none, so this does nothing.
   */
  async agreeInit(): Promise<void> {}

  /** A random id that stays the same for this installation. */
  getAndroidId(): Promise<string> {
    this.androidId ??= this.readOrMakeId();
    return this.androidId;
  }

  /** In megabytes. */
  async getTotalMemory(): Promise<number> {
    const { deviceMemory } = navigator as { deviceMemory?: number };
    if (!deviceMemory) throw new Error("The browser doesn't report the memory size");
    return deviceMemory * 1024;
  }

  private async readOrMakeId(): Promise<string> {
    const known = (await this.storage.readAll()).get('android_id');
    if (known) return known;
    const bytes = crypto.getRandomValues(new Uint8Array(8));
    const id = Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('');
    // If the storage is full, the id only lasts until the app is closed.
    await this.storage.write('android_id', id).catch(() => {});
    return id;
  }
}
