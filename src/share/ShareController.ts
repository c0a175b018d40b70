import { makeAutoObservable, observable, runInAction } from 'mobx';
import { initShareSdks } from '@/account/vendorSdks';
import { cachedReply } from '@/api/client/callApi';
import type { PageController } from '@/app/navigation/Layer';
import { SingleFlight } from '@/app/SingleFlight';
import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import { copyText } from '@/device/clipboard';
import { compressImageToSize } from '@/device/pictures/pictures';
import type { MessageContent } from '@/im/contents';
import type { Person } from '@/people/Person';
import { showConfirmDialog } from '@/ui_kit/dialogs/showConfirmDialog';
import { BlockingAction } from '@/ui_kit/feedback/BlockingAction';
import { showToast } from '@/ui_kit/feedback/overlay';
import { tellFailure } from '@/ui_kit/feedback/tellFailure';
import { type ChatPartner, type ChatShares, chatSharesOf } from './ChatShares';

/** What others read outside of the app; the back end words it. */
export interface SharedLink {
  subject: string;
  content: string;
  image: string;
  url: string;
}

export interface Shared {
  /** What a chat shows of it, as it is when it is sent: the phone may hear more of it while the sheet is open. */
  card: () => MessageContent;
  askLink: () => Promise<SharedLink | undefined>;
  /** False while nobody outside of the app may see it. */
  mayLeave?: (link: SharedLink) => boolean;
  /** Tells why it can't leave, if that concerns the user. */
  explain?: (link: SharedLink | undefined) => void;
}

/** WeChat takes no larger picture beside a link. */
const THUMBNAIL = { width: 200, height: 200 };
const THUMBNAIL_MEGABYTES = 30_720 / 1_048_576;
/** In ms: for so long a link waits for its picture. */
const THUMBNAIL_TIMEOUT = 3000;

/** One post, person or place on its way to chats, to other apps, or out as a link. */
export class ShareController implements PageController {
  readonly chats: ChatShares;
  link?: SharedLink = undefined;
  hasWeChat = false;
  hasQq = false;
  /** Who got it from this sheet. */
  private readonly sentTo = new Set<number>();
  private readonly action: BlockingAction;
  private readonly linking = new SingleFlight(() => this.loadLink());

  constructor(
    readonly services: Services,
    readonly shared: Shared,
  ) {
    this.chats = chatSharesOf(services);
    this.action = new BlockingAction(services.reportError);
    makeAutoObservable<this, 'sentTo'>(this, { sentTo: observable }, { autoBind: true, deep: false });
  }

  ready(): void {
    void this.findApps().catch(this.services.reportError);
    void this.linking.run();
  }

  get mayLeave(): boolean {
    const { link, shared } = this;
    return link !== undefined && (shared.mayLeave?.(link) ?? true);
  }

  isSentTo({ userId }: ChatPartner): boolean {
    return this.sentTo.has(userId);
  }

  async sendTo(user: Person): Promise<void> {
    if (this.isSentTo(user)) return;
    const content = user.alias || user.nickname;
    if (!(await showConfirmDialog({ title: t('shareTo'), content }))) return;
    await this.action.run(async () => {
      const isSent = await this.chats.send(user, this.shared.card());
      runInAction(() => isSent && this.sentTo.add(user.userId));
    });
  }

  toWeChat(scene: 'chat' | 'moments'): Promise<void> {
    return this.leave(async ({ subject: title, content: description, image, url }) => {
      const { weChat } = this.services.device;
      if (!(await weChat.isWeChatInstalled())) return showToast(t('wechatNotInstalled'));
      const thumbnail = await this.action.run(() => this.thumbnailOf(image));
      await weChat.shareWebPage({ url, title, description, thumbnail, scene });
    });
  }

  toQq(scene: 'chat' | 'qzone'): Promise<void> {
    return this.leave(async ({ subject: title, content: summary, image, url }) => {
      const { qq } = this.services.device;
      if (!(await qq.isQQInstalled())) return showToast(t('qqNotInstalled'));
      await qq.shareWebPage({ url, title, summary, image, scene, appName: 'Quon' });
    });
  }

  /** True once the clipboard has it. */
  async copyLink(): Promise<boolean> {
    let isCopied = false;
    await this.leave(async ({ subject, url }) => {
      const { nickname } = this.services.currentUser.profile;
      await copyText(t('shareLinkMessage', { x: nickname, y: subject, z: url }));
      showToast(t('linkCopied'));
      isCopied = true;
    });
    return isCopied;
  }

  /** For a tap that comes before the server has answered, or once the line is back that had lost the link. */
  async untilLinked(): Promise<void> {
    if (!this.link || this.linking.isRunning) await this.action.run(() => this.linking.run());
  }

  /** For whatever takes it out of the app: goes on only if that may be. */
  async leave(go: (link: SharedLink) => Promise<unknown>): Promise<void> {
    await this.untilLinked();
    const { link } = this;
    if (link && this.mayLeave) await go(link).catch(this.fail);
    else this.shared.explain?.(link);
  }

  private fail(error: unknown): void {
    tellFailure(error, this.services.reportError);
  }

  private async loadLink(): Promise<void> {
    const { askLink } = this.shared;
    const request = askLink();
    const cached = await cachedReply(askLink);
    runInAction(() => {
      this.link ??= cached;
    });
    // Without an answer it stays. What the server refuses, the phone has forgotten by now.
    const link = (await request) ?? (await cachedReply(askLink));
    runInAction(() => {
      this.link = link;
    });
  }

  private async findApps(): Promise<void> {
    const { device } = this.services;
    await initShareSdks(device);
    const [hasWeChat, hasQq] = await Promise.all([
      device.weChat.isWeChatInstalled(),
      device.qq.isQQInstalled(),
    ]);
    runInAction(() => Object.assign(this, { hasWeChat, hasQq }));
  }

  /** A link goes without its picture rather than late or not at all. */
  private thumbnailOf(image: string): Promise<Blob | undefined> {
    const made = this.services
      .openMedia(image)
      .then((file) => compressImageToSize(file, THUMBNAIL_MEGABYTES, THUMBNAIL));
    const late = new Promise<undefined>((resolve) => setTimeout(resolve, THUMBNAIL_TIMEOUT));
    return Promise.race([made, late]).catch(() => undefined);
  }
}
