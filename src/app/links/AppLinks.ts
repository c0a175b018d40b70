import { makeAutoObservable, reaction } from 'mobx';
import type { AppLinkSource } from '@/device/appLinks';
import { navigator } from '../navigation/Navigator';
import type { CurrentUserController } from '../session/CurrentUserController';
import { type AppLink, linkOfNotification, parseAppLink } from './AppLink';

interface Openers {
  openAppLink(link: AppLink, isVip: boolean): unknown;
  /** Nobody knows who wrote it. */
  openOutsideLink(text: string, isVip: boolean): unknown;
}

/**
 * Opens links from notifications and other apps, once the root screen can show what they name and nothing stands
 * there that the user must answer first.
 */
export class AppLinks {
  private isReady = false;
  /** Only the newest one waits. */
  private pending?: () => unknown = undefined;

  constructor(
    private readonly currentUser: CurrentUserController,
    private readonly openers: Openers,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
    reaction(() => !navigator.isBlocked, this.openPending);
  }

  /** Links from other apps: the one that launched this app and those that arrive while it runs. */
  listen(source: AppLinkSource): void {
    source.listen(this.openOutside);
  }

  handlePushClick(payload: Record<string, unknown>): void {
    const link = linkOfNotification(payload);
    if (link) this.deliverAppLink(link);
  }

  /** A tap on a notification that the app showed itself. */
  handleNotificationTap(payload: string): void {
    this.handlePushClick({ data: payload });
  }

  /** What a message in WeChat names, whoever wrote it: a page of the app, as its links do but mostly without their scheme. */
  openWeChatExtMsg(text: string): void {
    const name = text.trim();
    this.openOutside(/^quonapp|:\/\//.test(name) ? name : `quonapp://${name}`);
  }

  /** A link as it stands in a text. */
  open(text: string): void {
    const link = parseAppLink(text);
    if (link) this.deliverAppLink(link);
  }

  deliverAppLink(link: AppLink): void {
    this.openWhenReady(() => this.isForUser(link) && this.openers.openAppLink(link, this.currentUser.isVip));
  }

  /** A notification may have lain there since another account was on this phone. */
  private isForUser({ query }: AppLink): boolean {
    const to = query.get('to');
    return to === null || to === this.currentUser.profile.imUid;
  }

  openGate(): void {
    this.isReady = true;
    this.openPending();
  }

  /** Nobody is logged in: what arrives now waits for the next root screen. */
  closeGate(): void {
    this.isReady = false;
  }

  private openOutside(text: string): void {
    this.openWhenReady(() => this.openers.openOutsideLink(text, this.currentUser.isVip));
  }

  private openWhenReady(open: () => unknown): void {
    this.pending = open;
    this.openPending();
  }

  private openPending(): void {
    if (!this.isReady || navigator.isBlocked) return;
    const { pending } = this;
    this.pending = undefined;
    pending?.();
  }
}
