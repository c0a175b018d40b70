import { makeAutoObservable, reaction } from 'mobx';
import type { AppLinkSource } from '@/device/appLinks';
import { navigator } from '../navigation/Navigator';
import type { CurrentUserController } from '../session/CurrentUserController';
import { type AppLink, linkOfNotification, parseAppLink } from './AppLink';

interface Openers {
  openAppLink(link: AppLink, isVip: boolean): unknown;
  /** Opens a link from another app or a website. Such links can't be trusted. */
  openOutsideLink(text: string, isVip: boolean): unknown;
}

/**
 * Opens links from notifications and other apps, once the root
 * screen is open and no dialog requires an answer.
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

  /**
   * Opens links from other apps: the one that started this app, and those that arrive while it is running.
   */
  listen(source: AppLinkSource): void {
    source.listen(this.openOutside);
  }

  handlePushClick(payload: Record<string, unknown>): void {
    const link = linkOfNotification(payload);
    if (link) this.deliverAppLink(link);
  }

  handleNotificationTap(payload: string): void {
    this.handlePushClick({ data: payload });
  }

  /**
   * Opens the link in a WeChat message that the user has tapped. The link can't be trusted, because anybody
   * could have written the message. Usually it is a link to this app without the scheme.
   */
  openWeChatExtMsg(text: string): void {
    const link = text.trim();
    const hasScheme = link.startsWith('quonapp') || link.includes('://');
    this.openOutside(hasScheme ? link : `quonapp://${link}`);
  }

  open(text: string): void {
    const link = parseAppLink(text);
    if (link) this.deliverAppLink(link);
  }

  deliverAppLink(link: AppLink): void {
    this.openWhenReady(() => {
      if (this.isForUser(link)) this.openers.openAppLink(link, this.currentUser.isVip);
    });
  }

  /** Returns false if the notification was sent to an account that was logged in on this phone earlier. */
  private isForUser({ query }: AppLink): boolean {
    const to = query.get('to');
    return to === null || to === this.currentUser.profile.imUid;
  }

  onRootOpened(): void {
    this.isRootOpen = true;
    this.openPending();
  }

  /** From now on, links wait until the root screen is open again, for example after the next login. */
  onRootClosed(): void {
    this.isRootOpen = false;
  }

  private openOutside(text: string): void {
    this.openWhenReady(() => this.openers.openOutsideLink(text, this.currentUser.isVip));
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
