import type { AppLinkSource } from '@/device/appLinks';
import { webDomain } from '../addresses';
import type { CurrentUserController } from '../session/CurrentUserController';
import { type AppLink, linkOfNotification, parseAppLink } from './AppLink';
import { isWeChatLink, openAppLink } from './openAppLink';

/** Opens links from notifications and other apps, once the root screen can show what they name. */
export class AppLinks {
  private ready = false;
  private pending?: AppLink;

  constructor(private readonly currentUser: CurrentUserController) {}

  /** Links from other apps: the one that launched this app and those that arrive while it runs. */
  listen(source: AppLinkSource): void {
    const follow = (text: string) => {
      const link = parseAppLink(text);
      if (link && shouldRouteAppLink(link)) this.deliverAppLink(link);
    };
    if (source.initial) follow(source.initial);
    source.listen(follow);
  }

  handlePushClick(payload: Record<string, unknown>): void {
    const link = linkOfNotification(payload);
    if (link) this.deliverAppLink(link);
  }

  /** A tap on a notification that the app showed itself. */
  handleNotificationTap(payload: string): void {
    this.handlePushClick({ data: payload });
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

  /** Nobody is logged in: what arrives now waits for the next root screen. */
  closeGate(): void {
    this.ready = false;
  }
}

/** WeChat's answers go to its own integration; the product's pages are the browser's. */
const shouldRouteAppLink = (link: AppLink) => !isWeChatLink(link) && !link.text.includes(webDomain);
