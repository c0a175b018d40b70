import type { KeyValueStore } from '@/app/stores/KeyValueStore';
import type { UnsentKey } from '@/app/stores/unsentKeys';
import type { LocalPath } from '@/device/files';

/** The format in which recordings are stored on the phone. `timeTrad` is the length in seconds. */
interface StoredVoice {
  timeTrad: number;
  localPath: LocalPath;
}

/** The recordings of a chat that the user has neither sent nor discarded yet. */
export class UnsentVoices {
  constructor(
    private readonly store: KeyValueStore,
    private readonly key: UnsentKey,
  ) {}

  get all(): readonly StoredVoice[] {
    // Earlier versions of the app stored a single recording instead of a list.
    return [this.store.readJson<StoredVoice | StoredVoice[]>(this.key, [])].flat();
  }

  add(voice: StoredVoice): void {
    if (this.all.some(({ localPath }) => localPath === voice.localPath)) return;
    void this.store.setString(this.key, JSON.stringify([...this.all, voice]));
  }

  async remove(path: LocalPath): Promise<void> {
    const others = this.all.filter(({ localPath }) => localPath !== path);
    if (others.length > 0) await this.store.setString(this.key, JSON.stringify(others));
    else await this.store.remove(this.key);
  }
}
