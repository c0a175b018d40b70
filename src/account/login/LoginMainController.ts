import { makeAutoObservable } from 'mobx';
import { UserLogin } from '@/api/client/user';
import type { Disposer, PageController } from '@/app/navigation/Layer';
import { navigator } from '@/app/navigation/Navigator';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import type { Services } from '@/app/services';
import { checkAppVersionAtStart } from '@/appUpdate/appUpdate';
import { enableFetchCode } from '@/device/fetchCode';
import { showTipDialog } from '@/ui_kit/dialogs/showTipDialog';
import { routeByUserStatus } from '../routeByUserStatus';
import { VendorAccounts } from '../VendorAccounts';
import { showLoginAgreementSheet } from './LoginAgreementSheet';
import { OneTapLogin } from './OneTapLogin';

/** The first login page, with all ways to log in. Users must accept the terms each time they open it. */
export class LoginMainController implements PageController {
  hasAgreed = false;
  readonly vendorAccounts: VendorAccounts;
  private readonly oneTap: OneTapLogin;

  constructor(
    private readonly services: Services,
    /** A message for the user that explains why the last session ended. */
    private readonly info: string | undefined,
  ) {
    this.vendorAccounts = new VendorAccounts(services, {
      onWeChatAuthorized: async (code) =>
        routeByUserStatus(services, { kind: 'wechat', reply: await UserLogin.loginByWechat(code) }),
      onQqAuthorized: async (openId) =>
        routeByUserStatus(services, { kind: 'qq', reply: await UserLogin.loginByQq(openId) }),
    });
    this.oneTap = new OneTapLogin(services);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): Disposer[] {
    if (this.info) showTipDialog(this.info, { barrierDismissible: false });
    checkAppVersionAtStart(this.services).catch(this.services.reportError);
    enableFetchCode();
    navigator.pages.preload('/login_login_mobile');
    return [...this.vendorAccounts.ready(), this.oneTap.ready()];
  }

  setAgreed(agreed: boolean): void {
    this.hasAgreed = agreed;
  }

  loginWithSimCard(): Promise<void> {
    return this.runIfAgreed(() => this.oneTap.startOneTapLogin());
  }

  loginWithPassword(): Promise<void> {
    return this.runIfAgreed(() => openNamedRoute('/login_login_mobile', { loginByPassword: true }));
  }

  loginWithWechat(): Promise<void> {
    return this.runIfAgreed(() => this.vendorAccounts.authorizeWeChat());
  }

  loginWithQq(): Promise<void> {
    return this.runIfAgreed(() => this.vendorAccounts.authorizeQq());
  }

  /**
   * Runs `login` if the user has accepted the terms. Otherwise asks the user to accept the terms first, and
   * then to tap the login button again.
   */
  private async runIfAgreed(login: () => unknown): Promise<void> {
    if (this.hasAgreed) login();
    else if (await showLoginAgreementSheet()) this.setAgreed(true);
  }
}
