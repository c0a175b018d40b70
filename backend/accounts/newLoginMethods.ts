import { systemAccounts } from '@/api/client/systemAccounts';
import { DAY } from '../clock';
import type { Language } from '../formatting';
import type { Collection } from '../storage/store';
import type { WithMessenger } from '../stores';
import type { LoginMethod, User } from './users';

interface NewLoginMethod {
  userId: number;
  kind: LoginMethod;
  /** The phone number, or the id of the WeChat or QQ account. */
  value: string;
  /** If the user's notification is deleted before this time, it is sent again. */
  until: number;
}

/** A new login method, and the last notification that the user received about it. */
interface StoredLoginMethod extends NewLoginMethod {
  /** Id of the last notification's message. */
  notice: number;
  /** When the user was last notified. */
  toldAt: number;
}

const NOTICE_PERIOD_MS = 3 * DAY;
/**
 * The user is notified again after this time, because an intruder may have read or hidden the first
 * notification.
 */
const REMINDER_DELAY_MS = 2 * DAY;

const methodNames: Record<LoginMethod, (value: string) => Record<Language, string>> = {
  phone(number) {
    const maskedNumber = number.replace(/(\d{3})\d{4}/, '$1****');
    return { zh: `手机号 ${maskedNumber} `, en: `The phone number ${maskedNumber}` };
  },
  wechat: () => ({ zh: '微信', en: 'WeChat' }),
  qq: () => ({ zh: 'QQ', en: 'QQ' }),
};

/**
 * Notifies users of new ways to log in to their account. Otherwise, somebody who holds a user's phone for a
 * moment could link their own phone number or WeChat account, and keep access unnoticed. Deleted notices are
 * sent again.
 */
export class NewLoginMethods {
  private readonly methods: Collection<StoredLoginMethod>;

  constructor(private readonly backend: WithMessenger) {
    this.methods = backend.store.collection('newKeys');
  }

  /** Links a phone number, WeChat account or QQ account to a user, and notifies the user. */
  add(user: User, kind: LoginMethod, value: string): User {
    const { users, now } = this.backend;
    if (user[kind] === value) return user;
    // During the registration, the first login methods are no news.
    if (user.profileComplete)
      this.sendNotice({ userId: user.id, kind, value, until: now() + NOTICE_PERIOD_MS });
    return users.patch(user.id, { [kind]: value });
  }

  /**
   * Resends notices that were deleted, or that are due for a reminder. Skips login methods that the user has
   * removed since, and those of deleted accounts.
   */
  resendNotices(): void {
    const { users, messenger, now } = this.backend;
    for (const [key, { notice, toldAt, ...method }] of [...this.methods.entries()]) {
      const { userId, kind, value, until } = method;
      const isRemoved = users.getExisting(userId)[kind] !== value;
      if (isRemoved || until <= now()) {
        this.methods.delete(key);
        continue;
      }
      const isNoticeDeleted = !messenger.isVisible(userId, notice);
      if (isNoticeDeleted || toldAt + REMINDER_DELAY_MS <= now()) this.sendNotice(method);
    }
  }

  private sendNotice(method: NewLoginMethod): void {
    const { userId, kind, value } = method;
    const { zh, en } = methodNames[kind](value);
    const notice = this.backend.messenger.sendSystemMessage(systemAccounts.admin, userId, {
      zh: `${zh}现在可以登录你的账号。如非本人操作，请立即改回并修改密码。此通知会保留三天。<uri=quonapp://setting/account>去查看</uri>`,
      en: `${en} can now be used to log in to your account. If this wasn’t you, undo it and change your password right away. This notice stays for three days. <uri=quonapp://setting/account>Check now</uri>`,
    });
    this.methods.put(`${userId} ${kind}`, { ...method, notice, toldAt: this.backend.now() });
  }
}
