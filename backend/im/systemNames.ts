import { type SystemAccount, systemAccounts } from '@/im/client/systemAccounts';

/** Chinese names of the system accounts. In other languages, the app uses names of its own. */
export const systemNames: Record<SystemAccount, string> = {
  [systemAccounts.support]: '服务消息',
  [systemAccounts.reviews]: '审核通知',
  [systemAccounts.admin]: 'Quon通知',
  [systemAccounts.followers]: '关注我的',
  [systemAccounts.likes]: '赞过我的',
  [systemAccounts.forwards]: '转载通知',
  [systemAccounts.sparkles]: '极速呼唤',
};
