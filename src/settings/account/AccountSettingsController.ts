/*
 * Keeps the link state of the three accounts in an entity store, which is filled from the cached
 * reply and then from the server. A tap reads that state and starts either the vendor's
 * authorization or a confirmed unlinking. Both end in a `linked` mutation in the shared queue,
 * from which the store gets its changes. `ready` has to run first, because it starts the loading
 * and the vendor listeners and hands back what ends them.
 */
import { makeAutoObservable, runInAction } from 'mobx';
import { VendorAccounts } from '@/account/VendorAccounts';
import { cachedReply } from '@/api/client/cachedReply';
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

/**
 * These names are also the fields of the server's reply, and `merge` relies on that when it reads
 * them by account.
 */
export type LinkedAccount = 'bindWechat' | 'bindQq' | 'bindApple';

const channels: Record<LinkedAccount, ConnectChannel> = {
  bindWechat: ConnectChannel.WECHAT,
  bindQq: ConnectChannel.QQ,
  bindApple: ConnectChannel.APPLE,
};

/**
 * Its length is also the shortest length at which a phone number is shown in part.
 */
const HIDDEN_PHONE = '*'.repeat(11);

/** Manages the phone number and the linked WeChat, QQ and Apple accounts with which the user can log in. */
export class AccountSettingsController implements PageController {
  /**
   * Set once a load has ended without a reply from the server, and reset when the next load
   * starts. The page retries while it is true.
   */
  hasFailed = false;
  private readonly links: EntityStore<ConnectChannel, { isLinked: boolean }>;
  /**
   * The page's start, its automatic retry and a tap can all ask for the links, so loading goes
   * through one shared run.
   */
  private readonly loading = new SingleFlight(() => this.loadLinks());
  private readonly blockingLoad: BlockingAction;
  private readonly vendorAccounts: VendorAccounts;
  private readonly mutationQueue: MutationQueue;

  constructor(private readonly services: Services) {
    this.mutationQueue = mutationQueueOf(services);
    // Turns the target value of a `linked` mutation into a change of the entity. The name must be
    // the one that `link` and `unlink` pass to the queue.
    this.links = new EntityStore(this.mutationQueue, { linked: (isLinked) => ({ isLinked }) });
    this.blockingLoad = new BlockingAction(services.reportError);
    // The bind requests start as soon as the vendor reports an authorization, and `link` receives
    // their pending results.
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

  /** Undefined until the links are loaded from the cache or the server. */
  isLinked(account: LinkedAccount): boolean | undefined {
    return this.links.get(channels[account])?.isLinked;
  }

  /** The phone number without its middle digits, in case others can see the screen. */
  get maskedPhone(): string {
    const { phone } = this.services.currentUser.profile;
    // Replaces the four digits at positions 3 to 6: 13800138000 becomes 138****8000.
    return phone.length < HIDDEN_PHONE.length ? HIDDEN_PHONE : `${phone.slice(0, 3)}****${phone.slice(7)}`;
  }

  /**
   * Needs to know the current state, so if the links are unknown, it first loads them behind a
   * blocking indicator and then reads the state again. Apple has no authorization here, so an
   * unlinked Apple account leads to a message.
   */
  async toggle(account: LinkedAccount, name: string): Promise<void> {
    if (this.isLinked(account) === undefined) await this.blockingLoad.run(this.load);
    const isLinked = this.isLinked(account);
    // The request for the linked accounts has failed or is still pending.
    if (isLinked === undefined) return;
    if (isLinked) await this.unlink(account, name);
    else if (account === 'bindWechat') await this.vendorAccounts.authorizeWeChat();
    else if (account === 'bindQq') await this.vendorAccounts.authorizeQq();
    else showToast(t('iosOnly'));
  }

  /**
   * The profile is fetched again only if the page for the number returns a truthy result, not if
   * the user just goes back.
   */
  async changePhone(): Promise<void> {
    if (await openNamedRoute('/me_setting_phone')) await this.services.currentUser.refreshCurrentUserIfSet();
  }

  load(): Promise<void> {
    return this.loading.run();
  }

  private async loadLinks(): Promise<void> {
    this.hasFailed = false;
    // Taken before the request is sent, so that the reply counts as being as old as the request. A
    // link that changes in the meantime has a later timestamp and isn't mistaken for older data.
    const requestedAt = nextTimestamp();
    // The request starts before the cache is read, so reading the cache doesn't delay it. The
    // cached reply is merged first and fills the page until the server answers.
    const fresh = UserConnect.getConnectInfo();
    this.merge(await cachedReply(UserConnect.getConnectInfo), FROM_CACHE);
    const links = await fresh;
    this.merge(links, requestedAt);
    runInAction(() => {
      this.hasFailed = !links;
    });
  }

  private merge(links: GetConnectInfoReply | undefined, requestedAt: number): void {
    // A missing reply says nothing about the links, so the known state stays.
    if (!links) return;
    for (const account of Object.keys(channels) as LinkedAccount[])
      this.links.merge(channels[account], { isLinked: links[account] }, requestedAt);
  }

  private async link(account: LinkedAccount, linking: Promise<boolean>): Promise<void> {
    if (!(await linking)) return;
    // The server has already linked the account, so this sends no request. But it updates the app, and cancels
    // an earlier unlinking that the server hasn't received yet.
    await this.mutationQueue.mutate('linked', channels[account], { from: true, to: true });
  }

  private async unlink(account: LinkedAccount, name: string): Promise<void> {
    const content = t('unlinkAccountQuestion', { x: name });
    if (!(await showConfirmDialog({ title: t('unlinkAccount'), content }))) return;
    // Reached only after confirmation. The mutation names both the old and the new value.
    await this.mutationQueue.mutate('linked', channels[account], { from: true, to: false });
  }
}
