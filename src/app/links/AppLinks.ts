import type { AppLinkSource } from '@/device/appLinks';
import { webDomain } from '../addresses';
import { navigator } from '../navigation/Navigator';
import { openNamedRoute } from '../navigation/openNamedRoute';
import type { CurrentUserController } from '../session/CurrentUserController';
import { type AppLink, isWeChatLink, linkOfNotification, parseAppLink } from './AppLink';

/** Opens links from notifications and other apps, once the root screen can show what they name. */
export class AppLinks {
  private ready = false;
  private pending?: () => unknown;

  constructor(
    private readonly currentUser: CurrentUserController,
    private readonly openAppLink: (link: AppLink, isVip: boolean) => unknown,
  ) {}

  /** Links from other apps: the one that launched this app and those that arrive while it runs. */
  listen(source: AppLinkSource): void {
    const follow = (text: string) => {
      const link = parseAppLink(text);
      if (link && shouldRouteAppLink(link)) this.deliverAppLink(link);
      else if (navigator.knows(text)) this.openWhenReady(() => openNamedRoute(text as '/me_setting_index'));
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

  /** What a message in WeChat names: a page of the app, as its links do but mostly without their scheme. */
  openWeChatExtMsg(text: string): void {
    const name = text.trim();
    this.open(/^quonapp|:\/\//.test(name) ? name : `quonapp://${name}`);
  }

  /** A link as it stands in a text. */
  open(text: string): void {
    const link = parseAppLink(text);
    if (link) this.deliverAppLink(link);
  }

  deliverAppLink(link: AppLink): void {
    this.openWhenReady(() => this.openAppLink(link, this.currentUser.isVip));
  }

  openGate(): void {
    this.ready = true;
    this.pending?.();
    this.pending = undefined;
  }

  /** Nobody is logged in: what arrives now waits for the next root screen. */
  closeGate(): void {
    this.ready = false;
  }

  /** Only the newest one waits. */
  private openWhenReady(open: () => unknown): void {
    if (this.ready) open();
    else this.pending = open;
  }
}

/** WeChat's answers go to its own integration; the product's pages are the browser's. */
const shouldRouteAppLink = (link: AppLink) => !isWeChatLink(link) && !link.text.includes(webDomain);
