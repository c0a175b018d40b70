import { makeAutoObservable, runInAction } from 'mobx';
import type { Disposer } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import type { QqLoginResponse } from '@/device/sdk/qq';
import type { WeChatAuthResponse } from '@/device/sdk/wechat';
import { BlockingAction } from '@/ui_kit/feedback/BlockingAction';
import { showToast } from '@/ui_kit/feedback/overlay';
import { initShareSdks } from './vendorSdks';

/** What WeChat gives in place of a code when it failed inside. */
const FAILED_CODE = '500';

/** What an account elsewhere is good for, once its app has told who the user is there. */
interface Uses {
  weChat(code: string): Promise<unknown>;
  qq(openId: string): Promise<unknown>;
}

/** The user's WeChat and QQ accounts. Their apps are asked, and answer later. */
export class VendorAccounts {
  weChatInstalled = false;
  qqInstalled = false;
  /** WeChat may deliver an answer twice, but the back end takes each code once. */
  private lastWeChatCode = '';
  private readonly asking: BlockingAction;
  /** Its own: an answer may come before the call that asked for it has returned. */
  private readonly using: BlockingAction;

  constructor(
    private readonly services: Pick<Services, 'device' | 'reportError'>,
    private readonly uses: Uses,
  ) {
    this.asking = new BlockingAction(services.reportError);
    this.using = new BlockingAction(services.reportError);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): Disposer[] {
    const { device, reportError } = this.services;
    this.findApps().catch(reportError);
    return [
      device.weChat.onAuthResponse((response) => this.onWechatAuthResponse(response)),
      device.qq.onLoginResponse((response) => this.onQqResponse(response)),
    ];
  }

  /** Only apps that are on the phone are offered. */
  private async findApps(): Promise<void> {
    const { weChat, qq } = this.services.device;
    await initShareSdks(this.services.device);
    const [weChatInstalled, qqInstalled] = await Promise.all([
      weChat.isWeChatInstalled(),
      qq.isQQInstalled(),
    ]);
    runInAction(() => Object.assign(this, { weChatInstalled, qqInstalled }));
  }

  async askWeChat(): Promise<void> {
    if (!this.weChatInstalled) return showToast(t('wechatNotInstalled'));
    const request = { scope: 'snsapi_userinfo', state: 'auth', nonAutomatic: false };
    await this.asking.run(() => this.services.device.weChat.sendAuth(request));
  }

  async askQq(): Promise<void> {
    if (!this.qqInstalled) return showToast(t('qqNotInstalled'));
    const request = { scope: 'get_simple_userinfo', qrcode: false };
    await this.asking.run(() => this.services.device.qq.login(request));
  }

  private onWechatAuthResponse({ code }: WeChatAuthResponse): void {
    if (!code) showToast(t('cancelled'));
    if (!code || code === this.lastWeChatCode || code === FAILED_CODE) return;
    this.lastWeChatCode = code;
    this.using.run(() => this.uses.weChat(code));
  }

  private onQqResponse({ openid }: QqLoginResponse): void {
    if (openid) this.using.run(() => this.uses.qq(openid));
    else showToast(t('cancelled'));
  }
}
