import { makeAutoObservable, runInAction } from 'mobx';
import type { Disposer } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import type { QqLoginResponse } from '@/device/sdk/qq';
import type { WeChatAuthResponse } from '@/device/sdk/wechat';
import { BlockingAction } from '@/ui_kit/feedback/BlockingAction';
import { showToast } from '@/ui_kit/feedback/overlay';
import { findVendorApps } from './vendorSdks';

/** WeChat sends this in place of a code after an internal error. */
const WECHAT_ERROR_CODE = '500';

interface AuthorizationHandlers {
  onWeChatAuthorized(code: string): Promise<unknown>;
  onQqAuthorized(openId: string): Promise<unknown>;
}

/** Lets the user authorize the app to use their WeChat or QQ account. */
export class VendorAccounts {
  weChatInstalled = false;
  qqInstalled = false;
  /**
   * The app that hasn't responded to this page's request yet. Other responses are ignored: the previous user
   * may have requested them, and WeChat can deliver a response twice.
   */
  private awaitedApp?: 'weChat' | 'qq' = undefined;
  private readonly requestAction: BlockingAction;
  /**
   * Handles the responses of WeChat and QQ. Don't use `requestAction` for this: if it is still running, it
   * would ignore the response.
   */
  private readonly responseAction: BlockingAction;

  constructor(
    private readonly services: Pick<Services, 'device' | 'reportError'>,
    private readonly handlers: AuthorizationHandlers,
  ) {
    this.requestAction = new BlockingAction(services.reportError);
    this.responseAction = new BlockingAction(services.reportError);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): Disposer[] {
    const { device, reportError } = this.services;
    this.findApps().catch(reportError);
    return [
      device.weChat.onAuthResponse(this.handleWeChatResponse),
      device.qq.onLoginResponse(this.handleQqResponse),
    ];
  }

  async authorizeWeChat(): Promise<void> {
    if (!this.weChatInstalled) return showToast(t('wechatNotInstalled'));
    this.awaitedApp = 'weChat';
    const request = { scope: 'snsapi_userinfo', state: 'auth', nonAutomatic: false };
    await this.requestAction.run(() => this.services.device.weChat.sendAuth(request));
  }

  async authorizeQq(): Promise<void> {
    if (!this.qqInstalled) return showToast(t('qqNotInstalled'));
    this.awaitedApp = 'qq';
    const request = { scope: 'get_simple_userinfo', qrcode: false };
    await this.requestAction.run(() => this.services.device.qq.login(request));
  }

  private handleWeChatResponse({ code }: WeChatAuthResponse): void {
    if (this.awaitedApp !== 'weChat') return;
    this.awaitedApp = undefined;
    if (!code) {
      showToast(t('cancelled'));
      return;
    }
    if (code === WECHAT_ERROR_CODE) return;
    void this.responseAction.run(() => this.handlers.onWeChatAuthorized(code));
  }

  private handleQqResponse({ openid }: QqLoginResponse): void {
    if (this.awaitedApp !== 'qq') return;
    this.awaitedApp = undefined;
    if (openid) void this.responseAction.run(() => this.handlers.onQqAuthorized(openid));
    else showToast(t('cancelled'));
  }

  private async findApps(): Promise<void> {
    const { weChatInstalled, qqInstalled } = await findVendorApps(this.services.device);
    runInAction(() => {
      this.weChatInstalled = weChatInstalled;
      this.qqInstalled = qqInstalled;
    });
  }
}
