import { systemAccounts } from '@/im/client/systemAccounts';
import { day } from '../clock';
import type { Language } from '../formatting';
import type { Collection } from '../storage/store';
import type { WithMessenger } from '../stores';
import type { User } from './users';

type Kind = 'phone' | 'wechat' | 'qq';

interface NewLoginMethod {
  userId: number;
  kind: Kind;
  /** The phone number, or the id of the linked account. */
  value: string;
  until: number;
  /** Id of the message that notifies the user, and when it was sent. */
  notice: number;
  toldAt: number;
}

const NOTICE_PERIOD_MS = 3 * day;
/** After this, the notice is sent a second time: somebody else may have read or hidden the first one. */
const REMINDER_DELAY_MS = 2 * day;

const names: Record<Kind, (value: string) => Record<Language, string>> = {
  phone(number) {
    const hidden = number.replace(/(\d{3})\d{4}/, '$1****');
    return { zh: `手机号 ${hidden} `, en: `The phone number ${hidden}` };
  },
  wechat: () => ({ zh: '微信', en: 'WeChat' }),
  qq: () => ({ zh: 'QQ', en: 'QQ' }),
};

/**
 * Notifies users of new ways to log in to their account. Otherwise, somebody who holds a user's phone for a moment
 * could link their own phone number or WeChat account, and keep access unnoticed. Deleted notices are sent again.
 */
export class NewLoginMethods {
  private readonly methods: Collection<NewLoginMethod>;

  constructor(private readonly backend: WithMessenger) {
    this.methods = backend.store.collection('newKeys');
  }

  add(user: User, kind: Kind, value: string): User {
    const { users, now } = this.backend;
    if (user[kind] === value) return user;
    if (user.profileComplete)
      this.sendNotice({ userId: user.id, kind, value, until: now() + NOTICE_PERIOD_MS });
    return users.patch(user.id, { [kind]: value });
  }

  /** Sends deleted notices again, except for those about a login method that the user has removed. */
  resendNotices(): void {
    const { users, messenger, now } = this.backend;
    for (const [id, key] of [...this.methods.entries()]) {
      const { userId, kind, value, until, notice, toldAt } = key;
      if (until <= now() || users.get(userId)![kind] !== value) this.methods.delete(id);
      else if (!messenger.isVisible(userId, notice) || toldAt + REMINDER_DELAY_MS <= now())
        this.sendNotice(key);
    }
  }

  private sendNotice(key: Omit<NewLoginMethod, 'notice' | 'toldAt'>): void {
    const { userId, kind, value } = key;
    const { zh, en } = names[kind](value);
    const notice = this.backend.messenger.sendSystemMessage(systemAccounts.admin, userId, {
      zh: `${zh}现在可以登录你的账号。如非本人操作，请立即改回并修改密码。此通知会保留三天。<uri=quonapp://setting/account>去查看</uri>`,
      en: `${en} can now be used to log in to your account. If this wasn’t you, undo it and change your password right away. This notice stays for three days. <uri=quonapp://setting/account>Check it</uri>`,
    });
    this.methods.put(`${userId} ${kind}`, { ...key, notice, toldAt: this.backend.now() });
  }
}
