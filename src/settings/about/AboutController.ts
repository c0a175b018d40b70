import { makeAutoObservable, runInAction } from 'mobx';
import type { PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { referencedFiles } from '@/app/stores/referencedFiles';
import { t } from '@/app/texts/texts';
import { clearSignedUrls } from '@/media/signedUrls';
import { BlockingAction } from '@/ui_kit/feedback/BlockingAction';
import { showToast } from '@/ui_kit/feedback/overlay';

const MEGABYTE = 1_048_576;

/** What the phone keeps only to be quicker, and the way to be rid of it. Chats, drafts and the account stay. */
export class AboutController implements PageController {
  /** Of what would go, in bytes, once it is known. */
  cacheSize?: number = undefined;
  private readonly action: BlockingAction;

  constructor(private readonly services: Services) {
    this.action = new BlockingAction(services.reportError);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): void {
    this.measure().catch(this.services.reportError);
  }

  get cacheLabel(): string | undefined {
    if (this.cacheSize === undefined) return undefined;
    return `${(this.cacheSize / MEGABYTE).toFixed(1)} MB`;
  }

  async clearCache(): Promise<void> {
    const { device, cache, currentUser } = this.services;
    await this.action.run(async () => {
      await device.mediaCache.clear();
      clearSignedUrls();
      await cache.clearExceptKept(currentUser.userId);
      await device.gallery.clear(await referencedFiles(this.services));
      await this.measure();
      showToast(t('cacheCleared'));
    });
  }

  private async measure(): Promise<void> {
    const { mediaCache, gallery } = this.services.device;
    const size = (await mediaCache.size()) + (await gallery.size(await referencedFiles(this.services)));
    runInAction(() => {
      this.cacheSize = size;
    });
  }
}
