/*
 * Collects a phone number and an SMS code and sends them together with the vendor's channel and
 * open ID, so that the server can link them and log in with one request. The form holds the input
 * and its checks, the blocking action runs the request, and the reply decides which page comes
 * next.
 */
import { UserLogin } from '@/api/client/user';
import type { ConnectChannel } from '@/api/schema/gen/user/v1/user_pb';
import type { Disposer, PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { BlockingAction } from '@/ui_kit/feedback/BlockingAction';
import { type LoginServices, routeByUserStatus } from '../routeByUserStatus';
import { PhoneAndCode } from '../smsCode/PhoneAndCode';
import { smsCodePurposes } from '../smsCode/SmsCode';

/** Completes the first login with a WeChat or QQ account, for which the user has to add a phone number. */
export class BindPhoneController implements PageController {
  readonly form: PhoneAndCode;
  private readonly action: BlockingAction;

  constructor(
    private readonly services: LoginServices & Pick<Services, 'device' | 'reportError'>,
    private readonly channel: ConnectChannel,
    private readonly identity: string,
  ) {
    this.form = new PhoneAndCode(services, smsCodePurposes.bindPhone, 'phoneNotSupported');
    this.action = new BlockingAction(services.reportError);
  }

  async submit(): Promise<void> {
    const { form } = this;
    const { phone, code, sms } = form;
    // The phone number is checked first, so if both inputs are wrong, the user hears about the
    // number.
    if (!form.checkPhone() || !form.checkCode()) return;
    await this.action.run(async () => {
      // The server has a separate method for codes that Tencent checks.
      const bind = sms.isCheckedByTencent ? UserLogin.loginAndBindByTencent : UserLogin.loginAndBind;
      const { channel, identity: openId } = this;
      const reply = await bind({ channel, openId, phone, code }, form.markRejected);
      await routeByUserStatus(this.services, { kind: 'bindPhone', reply, phone });
    });
  }

  ready(): Disposer[] {
    return this.form.ready();
  }
}
