import { makeAutoObservable, observable, runInAction } from 'mobx';
import type { Services } from '@/app/services';
import { isLocalPath, type LocalPath } from '@/device/files';
import { pickImages } from '@/media/pickImages';
import { compressForUpload, uploadCompressed } from '@/media/upload/uploadImage';
import { tellFailure } from '@/ui_kit/feedback/tellFailure';

/** Screenshots that go with a report. What has been uploaded isn't sent a second time. */
export class Evidence {
  /** By their paths on the phone, in the order in which they were chosen. */
  pictures: LocalPath[] = [];
  private readonly uploaded = new Map<LocalPath, string>();

  constructor(
    private readonly services: Pick<Services, 'store' | 'device' | 'reportError'>,
    readonly most = 3,
  ) {
    makeAutoObservable(this, { pictures: observable }, { autoBind: true, deep: false });
  }

  get hasRoom(): boolean {
    return this.pictures.length < this.most;
  }

  async add(): Promise<void> {
    const { files } = this.services.device;
    const chosen = await pickImages(this.services, { max: this.most - this.pictures.length });
    try {
      for (const { file } of chosen) {
        const { path } = await files.add(await compressForUpload(file, 'report').catch(() => file));
        runInAction(() => this.pictures.push(path));
      }
    } catch (error) {
      tellFailure(error, this.services.reportError);
    }
  }

  remove(path: LocalPath): void {
    this.pictures = this.pictures.filter((picture) => picture !== path);
    void this.services.device.files.remove(path);
  }

  /** The names under which the back end finds them. Fails when one doesn't arrive; the others needn't go again. */
  async upload(): Promise<string[]> {
    for (const path of this.pictures) {
      if (this.uploaded.has(path) || !isLocalPath(path)) continue;
      const file = await this.services.device.files.find(path);
      if (!file) throw new Error('A screenshot has left the phone');
      this.uploaded.set(path, await uploadCompressed(file, 'report'));
    }
    return this.pictures.map((path) => this.uploaded.get(path)!);
  }

  close(): void {
    void this.services.device.files.remove(...this.pictures);
  }
}
