import type { TextStorage } from './storage/TextStorage';

/** Provides an installation id and the memory size. Native apps get these values from the phone. */
export class NativeBridge {
  private androidId: Promise<string> | undefined;

  constructor(private readonly storage: TextStorage) {}

  /**
   * Called when the user accepts the privacy terms. Native apps start their SDKs then, but the browser has
   * none to start.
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
