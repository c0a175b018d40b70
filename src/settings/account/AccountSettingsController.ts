import { makeAutoObservable, runInAction } from 'mobx';
import { VendorAccounts } from '@/account/VendorAccounts';
import { cachedReply } from '@/api/client/callApi';
import { UserConnect } from '@/api/client/user';
import { ConnectChannel, type GetConnectInfoReply } from '@/api/schema/gen/user/v1/user_pb';
import type { Disposer, PageController } from '@/app/navigation/Layer';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { SingleFlight } from '@/app/SingleFlight';
import type { Services } from '@/app/services';
import { EntityStore } from '@/app/sync/EntityStore';
import { FROM_CACHE, nextTimestamp } from '@/app/sync/logicalClock';
import { type MutationQueue, mutationQueueOf } from '@/app/sync/MutationQueue';
import { t } from '@/app/texts/texts';
import { showConfirmDialog } from '@/ui_kit/dialogs/showConfirmDialog';
import { BlockingAction } from '@/ui_kit/feedback/BlockingAction';
import { showToast } from '@/ui_kit/feedback/overlay';

export type LinkedAccount = 'bindWechat' | 'bindQq' | 'bindApple';

const channels: Record<LinkedAccount, ConnectChannel> = {
  bindWechat: ConnectChannel.WECHAT,
  bindQq: ConnectChannel.QQ,
  bindApple: ConnectChannel.APPLE,
};

const noNumber = '*'.repeat(11);

/** How the user gets into his account: its phone number, its password, and accounts elsewhere that open it too. */
export class AccountSettingsController implements PageController {
  hasFailed = false;
  private readonly links: EntityStore<ConnectChannel, { isLinked: boolean }>;
  private readonly loading = new SingleFlight(() => this.loadLinks());
  private readonly waiting: BlockingAction;
  private readonly vendorAccounts: VendorAccounts;
  private readonly mutationQueue: MutationQueue;

  constructor(private readonly services: Services) {
    this.mutationQueue = mutationQueueOf(services);
    this.links = new EntityStore(this.mutationQueue, { linked: (isLinked) => ({ isLinked }) });
    this.waiting = new BlockingAction(services.reportError);
    this.vendorAccounts = new VendorAccounts(services, {
      onWeChatAuthorized: (code) => this.link('bindWechat', UserConnect.bindWechat(code)),
      onQqAuthorized: (openId) => this.link('bindQq', UserConnect.bindQQ(openId)),
    });
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): Disposer[] {
    void this.load();
    return [() => this.links.end(), ...this.vendorAccounts.ready()];
  }

  /** Until the first answer, of this visit or an earlier one, nobody can say. */
  isLinked(account: LinkedAccount): boolean | undefined {
    return this.links.get(channels[account])?.isLinked;
  }

  /** Enough to know it again, and no more for whoever looks over the user's shoulder. */
  get maskedPhone(): string {
    const { phone } = this.services.currentUser.profile;
    return phone.length < 11 ? noNumber : `${phone.slice(0, 3)}****${phone.slice(7)}`;
  }

  async toggle(account: LinkedAccount, name: string): Promise<void> {
    if (this.isLinked(account) === undefined) await this.waiting.run(this.load);
    const isLinked = this.isLinked(account);
    // A second tap meanwhile, or there was no answer: then the user has been told.
    if (isLinked === undefined) return;
    if (isLinked) await this.unlink(account, name);
    else if (account === 'bindWechat') await this.vendorAccounts.authorizeWeChat();
    else if (account === 'bindQq') await this.vendorAccounts.authorizeQq();
    else showToast(t('iosOnly'));
  }

  async changePhone(): Promise<void> {
    if (await openNamedRoute('/me_setting_phone')) await this.services.currentUser.refreshCurrentUserIfSet();
  }

  load(): Promise<void> {
    return this.loading.run();
  }

  private async loadLinks(): Promise<void> {
    this.hasFailed = false;
    const requestedAt = nextTimestamp();
    const fresh = UserConnect.getConnectInfo();
    this.show(await cachedReply(UserConnect.getConnectInfo), FROM_CACHE);
    const links = await fresh;
    this.show(links, requestedAt);
    runInAction(() => {
      this.hasFailed = !links;
    });
  }

  private show(links: GetConnectInfoReply | undefined, requestedAt: number): void {
    if (!links) return;
    for (const account of Object.keys(channels) as LinkedAccount[])
      this.links.merge(channels[account], { isLinked: links[account] }, requestedAt);
  }

  /** The server has said why when it refuses. */
  private async link(account: LinkedAccount, linking: Promise<boolean>): Promise<void> {
    if (await linking) await this.mutationQueue.mutate('linked', channels[account], true, true);
  }

  private async unlink(account: LinkedAccount, name: string): Promise<void> {
    const content = t('unlinkAccountQuestion', { x: name });
    if (!(await showConfirmDialog({ title: t('unlinkAccount'), content }))) return;
    await this.mutationQueue.mutate('linked', channels[account], false, true);
  }
}
