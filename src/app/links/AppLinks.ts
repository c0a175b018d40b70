import { makeAutoObservable, reaction } from 'mobx';
import type { AppLinkSource } from '@/device/appLinks';
import { navigator } from '../navigation/Navigator';
import type { CurrentUserController } from '../session/CurrentUserController';
import { type AppLink, linkOfNotification, parseAppLink } from './AppLink';

/** Open the page of a link immediately. */
interface Openers {
  openAppLink(link: AppLink, isVip: boolean): unknown;
  openOutsideLink(text: string, isVip: boolean): unknown;
}

/**
 * Opens links once the root screen is open and no dialog requires an answer. Links in the app's own content
 * and notifications are trusted. Outside links, from other apps, websites and WeChat messages, aren't,
 * because anybody can write them.
 */
export class AppLinks {
  private isRootOpen = false;
  /** The latest link that couldn't be opened yet. Older ones are dropped. */
  private pending?: () => unknown = undefined;

  constructor(
    private readonly currentUser: CurrentUserController,
    private readonly openers: Openers,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
    reaction(() => !navigator.isBlocked, this.openPending);
  }

  /** Opens a link in the app's own content, such as the button of a notice. */
  open(text: string): void {
    const link = parseAppLink(text);
    if (link) this.deliverAppLink(link);
  }

  /** Opens the link of a notification from the phone's push service. */
  handlePushClick(payload: Record<string, unknown>): void {
    const link = linkOfNotification(payload);
    if (link) this.deliverAppLink(link);
  }

  /** Opens the link of a notification that was shown by the app itself and not by the push service. */
  handleNotificationTap(payload: string): void {
    this.handlePushClick({ data: payload });
  }

  /** Opens outside links: the one that started this app, and those that arrive while it is running. */
  listen(source: AppLinkSource): void {
    source.listen(this.deliverOutsideLink);
  }

  /**
   * Opens the outside link in a WeChat message that the user has tapped. Usually it is a link to this app
   * without the scheme: "post?id=12". Links without a scheme can't contain "://", not even in their query.
   */
  openWeChatExtMsg(text: string): void {
    const link = text.trim();
    const hasScheme = link.startsWith('quonapp') || link.includes('://');
    this.deliverOutsideLink(hasScheme ? link : `quonapp://${link}`);
  }

  onRootOpened(): void {
    this.isRootOpen = true;
    this.openPending();
  }

  /** From now on, links wait until the root screen is open again, for example after the next login. */
  onRootClosed(): void {
    this.isRootOpen = false;
  }

  private deliverAppLink(link: AppLink): void {
    this.openWhenReady(() => {
      if (this.isForUser(link)) this.openers.openAppLink(link, this.currentUser.isVip);
    });
  }

  private deliverOutsideLink(text: string): void {
    this.openWhenReady(() => this.openers.openOutsideLink(text, this.currentUser.isVip));
  }

  /** Returns false if the notification was sent to an account that was logged in on this phone earlier. */
  private isForUser({ query }: AppLink): boolean {
    const to = query.get('to');
    return to === null || to === this.currentUser.profile.imUid;
  }

  private openWhenReady(open: () => unknown): void {
    this.pending = open;
    this.openPending();
  }

  private openPending(): void {
    if (!this.isRootOpen || navigator.isBlocked) return;
    const { pending } = this;
    this.pending = undefined;
    pending?.();
  }
}
