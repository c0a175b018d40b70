import { makeAutoObservable, reaction, runInAction } from 'mobx';
import type { Disposer } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { darkTint } from '@/device/pictures/darkTint';
import type { UserProfile } from './UserProfile';

const DEFAULT_TINT = '#003670';

/** The state of the cover picture on a user's page. */
export class HomeCover {
  /** The color into which the picture fades. For a dark picture, the color is derived from the picture. */
  tint = DEFAULT_TINT;
  /** Whether the whole picture is shown instead of the page's content. */
  isOpen = false;

  constructor(
    private readonly services: Services,
    private readonly profile: UserProfile,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): Disposer {
    return reaction(() => this.picture, this.updateTint, { fireImmediately: true });
  }

  setOpen(isOpen: boolean): void {
    this.isOpen = isOpen;
  }

  private get picture(): string {
    return this.profile.person.backgroundImage;
  }

  private async updateTint(picture: string): Promise<void> {
    const file = picture && (await this.services.openMedia(picture).catch(() => undefined));
    const tint = file && (await darkTint(file));
    runInAction(() => {
      if (picture === this.picture) this.tint = tint || DEFAULT_TINT;
    });
  }
}
