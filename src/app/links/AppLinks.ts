import type { CurrentUserController } from '../session/CurrentUserController';
import { type AppLink, linkOfNotification } from './AppLink';
import { openAppLink } from './openAppLink';

/** Opens links from notifications and other apps, once the root screen can show what they name. */
export class AppLinks {
  private ready = false;
  private pending?: AppLink;

  constructor(private readonly currentUser: CurrentUserController) {}

  handlePushClick(payload: Record<string, unknown>): void {
    const link = linkOfNotification(payload);
    if (link) this.deliverAppLink(link);
  }

  /** Only the newest link waits. */
  async deliverAppLink(link: AppLink): Promise<void> {
    if (this.ready) await openAppLink(link, this.currentUser.isVip);
    else this.pending = link;
  }

  async openGate(): Promise<void> {
    this.ready = true;
    const { pending } = this;
    this.pending = undefined;
    if (pending) await this.deliverAppLink(pending);
  }
}
