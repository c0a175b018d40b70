import { systemAccounts } from '@/im/client/systemAccounts';
import { day } from '../clock';
import type { Language } from '../formatting';
import type { Collection } from '../storage/store';
import type { WithMessenger } from '../stores';
import type { User } from './users';

type Kind = 'phone' | 'wechat' | 'qq';

interface NewKey {
  userId: number;
  kind: Kind;
  /** The number, or the id of the account elsewhere. */
  value: string;
  until: number;
  /** The message that tells of it, and since when. */
  notice: number;
  toldAt: number;
}

const keptFor = 3 * day;
/** Once, that is. The first notice may have been read or hidden by somebody else. */
const remindedAfter = 2 * day;

const names: Record<Kind, (value: string) => Record<Language, string>> = {
  phone(number) {
    const hidden = number.replace(/(\d{3})\d{4}/, '$1****');
    return { zh: `手机号 ${hidden} `, en: `The phone number ${hidden}` };
  },
  wechat: () => ({ zh: '微信', en: 'WeChat' }),
  qq: () => ({ zh: 'QQ', en: 'QQ' }),
};

/**
 * What opens an account since a few days. Its owner is told: somebody else, with his phone in his hands for a moment, would
 * else have got himself a key for good. It would help little if that one could delete the notice.
 */
export class NewKeys {
  private readonly keys: Collection<NewKey>;

  constructor(private readonly backend: WithMessenger) {
    this.keys = backend.store.collection('newKeys');
  }

  add(user: User, kind: Kind, value: string): User {
    const { users, now } = this.backend;
    if (user[kind] === value) return user;
    if (user.profileComplete) this.tell({ userId: user.id, kind, value, until: now() + keptFor });
    return users.patch(user.id, { [kind]: value });
  }

  /** Notices that were deleted come again. Whoever has undone a key is rid of its notice, too. */
  tellAgain(): void {
    const { users, messenger, now } = this.backend;
    for (const [id, key] of [...this.keys.entries()]) {
      const { userId, kind, value, until, notice, toldAt } = key;
      if (until <= now() || users.get(userId)![kind] !== value) this.keys.delete(id);
      else if (!messenger.isKept(userId, notice) || toldAt + remindedAfter <= now()) this.tell(key);
    }
  }

  private tell(key: Omit<NewKey, 'notice' | 'toldAt'>): void {
    const { userId, kind, value } = key;
    const { zh, en } = names[kind](value);
    const notice = this.backend.messenger.write(systemAccounts.house, userId, {
      zh: `${zh}现在可以登录你的账号。如非本人操作，请立即改回并修改密码。此通知会保留三天。<uri=quonapp://setting/account>去查看</uri>`,
      en: `${en} can now be used to log in to your account. If this wasn’t you, undo it and change your password right away. This notice stays for three days. <uri=quonapp://setting/account>Check it</uri>`,
    });
    this.keys.put(`${userId} ${kind}`, { ...key, notice, toldAt: this.backend.now() });
  }
}
