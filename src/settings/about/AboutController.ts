/*
 * Measures the media cache and the gallery files, and offers the sum as a label for the page.
 * Clearing runs as one blocking action that ends with a new measurement, so the observable size
 * and the label derived from it follow what is really left on the device.
 */
import { makeAutoObservable, runInAction } from 'mobx';
import type { PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { referencedFiles } from '@/app/stores/referencedFiles';
import { t } from '@/app/texts/texts';
import { clearSignedUrls } from '@/media/signedUrls';
import { BlockingAction } from '@/ui_kit/feedback/BlockingAction';
import { showToast } from '@/ui_kit/feedback/overlay';

const MEGABYTE = 1_048_576;

/** Shows the size of the app's cache and clears it. Chats, drafts and the login aren't part of the cache. */
export class AboutController implements PageController {
  /** Undefined until the size of the cache has been measured. */
  cacheSizeBytes?: number = undefined;
  private readonly action: BlockingAction;

  constructor(private readonly services: Services) {
    this.action = new BlockingAction(services.reportError);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): void {
    this.measure().catch(this.services.reportError);
  }

  /**
   * Compares with undefined, so that an empty cache still gets the label "0.0 MB". For example,
   * 5,767,168 bytes divided by 1,048,576 give "5.5 MB".
   */
  get cacheLabel(): string | undefined {
    if (this.cacheSizeBytes === undefined) return undefined;
    return `${(this.cacheSizeBytes / MEGABYTE).toFixed(1)} MB`;
  }

  async clearCache(): Promise<void> {
    const { device, cache, currentUser } = this.services;
    // The steps run one after another, and a failing step skips the rest. So the message about
    // success appears only after everything has been cleared and measured again.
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
    // The code after an `await` no longer runs inside the MobX action, so the change needs an
    // action of its own.
    runInAction(() => {
      this.cacheSizeBytes = size;
    });
  }
}
