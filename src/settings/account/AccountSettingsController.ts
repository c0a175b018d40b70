import { create } from '@bufbuild/protobuf';
import { makeAutoObservable, observable } from 'mobx';
import { VendorAccounts } from '@/account/VendorAccounts';
import { keptReply } from '@/api/client/callApi';
import { UserConnect } from '@/api/client/user';
import {
  ConnectChannel,
  type GetConnectInfoReply,
  GetConnectInfoReplySchema,
} from '@/api/schema/gen/user/v1/user_pb';
import type { Ending, PageController } from '@/app/navigation/Layer';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import { showConfirmDialog } from '@/ui_kit/dialogs/showConfirmDialog';
import { ButtonWork } from '@/ui_kit/feedback/ButtonWork';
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
  links = create(GetConnectInfoReplySchema);
  private readonly elsewhere: VendorAccounts;
  private readonly work: ButtonWork;

  constructor(private readonly services: Services) {
    this.work = new ButtonWork(services.reportError);
    this.elsewhere = new VendorAccounts(services, {
      weChat: (code) => this.link('bindWechat', UserConnect.bindWechat(code)),
      qq: (openId) => this.link('bindQq', UserConnect.bindQQ(openId)),
    });
    makeAutoObservable(this, { links: observable }, { autoBind: true, deep: false });
  }

  ready(): Ending[] {
    this.load().catch(this.services.reportError);
    return this.elsewhere.ready();
  }

  /** Enough to know it again, and no more for whoever looks over the user's shoulder. */
  get maskedPhone(): string {
    const { phone } = this.services.currentUser.profile;
    return phone.length < 11 ? noNumber : `${phone.slice(0, 3)}****${phone.slice(7)}`;
  }

  async toggle(account: LinkedAccount, name: string): Promise<void> {
    if (this.links[account]) await this.unlink(account, name);
    else if (account === 'bindWechat') await this.elsewhere.askWeChat();
    else if (account === 'bindQq') await this.elsewhere.askQq();
    else showToast(t('iosOnly'));
  }

  async changePhone(): Promise<void> {
    if (await openNamedRoute('/me_setting_phone')) await this.services.currentUser.refreshCurrentUserIfSet();
  }

  private async load(): Promise<void> {
    const fresh = UserConnect.getConnectInfo();
    const kept = await keptReply(UserConnect.getConnectInfo);
    this.show(kept);
    this.show(await fresh);
  }

  private show(links: GetConnectInfoReply | undefined): void {
    if (links) this.links = links;
  }

  /** The server has said why when it refuses. */
  private async link(account: LinkedAccount, linking: Promise<boolean>): Promise<void> {
    if (await linking) this.set(account, true);
  }

  private async unlink(account: LinkedAccount, name: string): Promise<void> {
    const content = t('unlinkAccountQuestion', { x: name });
    if (!(await showConfirmDialog({ title: t('unlinkAccount'), content }))) return;
    await this.work.run(async () => {
      if (await UserConnect.unbind(channels[account])) this.set(account, false);
    });
  }

  private set(account: LinkedAccount, isLinked: boolean): void {
    this.links[account] = isLinked;
  }
}
