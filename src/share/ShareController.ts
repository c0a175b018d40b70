import { makeAutoObservable, observable, runInAction } from 'mobx';
import { findVendorApps } from '@/account/vendorSdks';
import { cachedReply } from '@/api/client/cachedReply';
import type { PageController } from '@/app/navigation/Layer';
import { SingleFlight } from '@/app/SingleFlight';
import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import { copyText } from '@/device/clipboard';
import type { MessageContent } from '@/im/contents';
import type { Person } from '@/people/Person';
import { showConfirmDialog } from '@/ui_kit/dialogs/showConfirmDialog';
import { BlockingAction } from '@/ui_kit/feedback/BlockingAction';
import { showToast } from '@/ui_kit/feedback/overlay';
import { showAndReportError } from '@/ui_kit/feedback/showAndReportError';
import { type ChatPartner, type ChatShares, chatSharesOf } from './ChatShares';
import { createWeChatThumbnail } from './createWeChatThumbnail';

/** A link for people outside the app, with a title, a description and an image from the server. */
export interface SharedLink {
  subject: string;
  content: string;
  image: string;
  url: string;
}

export interface ShareOptions {
  /**
   * Creates the chat message that shows the shared item. Called for each recipient, so that the message has
   * the latest data.
   */
  createCard: () => MessageContent;
  fetchLink: () => Promise<SharedLink | undefined>;
  /** Whether people outside the app may see the link. By default they may. */
  canShareLink?: (link: SharedLink) => boolean;
  /** Tells the user why the link can't be shared. `link` is undefined if it couldn't be loaded. */
  explainRefusal?: (link: SharedLink | undefined) => void;
}

/** Shares a post, a person or a place: as a card in chats, and as a link in other apps. */
export class ShareController implements PageController {
  readonly chats: ChatShares;
  link?: SharedLink = undefined;
  /** Whether the latest request for the link has failed. */
  hasFailed = false;
  weChatInstalled = false;
  qqInstalled = false;
  private readonly recipientIds = observable.set<number>();
  private readonly linkRequest = new SingleFlight(() => this.loadLink());
  private readonly action: BlockingAction;

  constructor(
    private readonly services: Services,
    private readonly options: ShareOptions,
  ) {
    this.chats = chatSharesOf(services);
    this.action = new BlockingAction(services.reportError);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): void {
    void this.findApps().catch(this.services.reportError);
    void this.reloadLink();
  }

  reloadLink(): Promise<void> {
    return this.linkRequest.run();
  }

  /** Whether the user has sent the item to this person since the share sheet was opened. */
  isSentTo({ userId }: ChatPartner): boolean {
    return this.recipientIds.has(userId);
  }

  /** Asks the user for confirmation, and then sends the shared item to a person. */
  async sendTo(user: Person): Promise<void> {
    if (this.isSentTo(user)) return;
    const name = user.alias || user.nickname;
    if (!(await showConfirmDialog({ title: t('shareTo'), content: name }))) return;
    const isSent = await this.action.run(() => this.chats.send(user, this.options.createCard()));
    if (isSent) runInAction(() => this.recipientIds.add(user.userId));
  }

  get canShareLink(): boolean {
    const { link, options } = this;
    return link !== undefined && (options.canShareLink?.(link) ?? true);
  }

  /** Waits for the link. If it can't be shared, shows the reason and resolves to undefined. */
  async loadShareableLink(): Promise<SharedLink | undefined> {
    if (!this.link || this.linkRequest.isRunning) await this.action.run(this.reloadLink);
    if (this.canShareLink) return this.link;
    this.options.explainRefusal?.(this.link);
    return undefined;
  }

  /** Copies a message that contains the link. Resolves to false if that fails. */
  copyLink(): Promise<boolean> {
    return this.withLink(async ({ subject, url }) => {
      const { nickname } = this.services.currentUser.profile;
      await copyText(t('shareLinkMessage', { x: nickname, y: subject, z: url }));
      showToast(t('linkCopied'));
    });
  }

  async shareToWeChat(scene: 'chat' | 'moments'): Promise<void> {
    const { device, openMedia } = this.services;
    await this.withLink(async ({ subject: title, content: description, image, url }) => {
      if (!(await device.weChat.isWeChatInstalled())) return showToast(t('wechatNotInstalled'));
      const thumbnail = await this.action.run(() => createWeChatThumbnail(openMedia(image)));
      await device.weChat.shareWebPage({ url, title, description, thumbnail, scene });
    });
  }

  async shareToQq(scene: 'chat' | 'qzone'): Promise<void> {
    const { qq } = this.services.device;
    await this.withLink(async ({ subject: title, content: summary, image, url }) => {
      if (!(await qq.isQQInstalled())) return showToast(t('qqNotInstalled'));
      await qq.shareWebPage({ url, title, summary, image, scene, appName: 'Quon' });
    });
  }

  /** Runs an action with the link. Resolves to false if there is no link to share, or if the action fails. */
  private async withLink(action: (link: SharedLink) => Promise<void>): Promise<boolean> {
    const link = await this.loadShareableLink();
    if (!link) return false;
    try {
      await action(link);
      return true;
    } catch (error) {
      showAndReportError(error, this.services.reportError);
      return false;
    }
  }

  private async loadLink(): Promise<void> {
    const { fetchLink } = this.options;
    this.hasFailed = false;
    const request = fetchLink();
    if (!this.link) this.setLink(await cachedReply(fetchLink));
    const fetched = await request;
    runInAction(() => {
      this.hasFailed = !fetched;
    });
    // If the server couldn't be reached, use the cached link. If the item is gone or no longer public,
    // `callApi` has removed the link from the cache.
    this.setLink(fetched ?? (await cachedReply(fetchLink)));
  }

  private setLink(link: SharedLink | undefined): void {
    this.link = link;
  }

  private async findApps(): Promise<void> {
    const { weChatInstalled, qqInstalled } = await findVendorApps(this.services.device);
    runInAction(() => {
      this.weChatInstalled = weChatInstalled;
      this.qqInstalled = qqInstalled;
    });
  }
}
