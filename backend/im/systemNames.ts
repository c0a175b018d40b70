import { type SystemAccount, systemAccounts } from '@/api/client/systemAccounts';

/** The Chinese names of the system accounts. The app has its own translations for other languages. */
export const systemNames: Record<SystemAccount, string> = {
  [systemAccounts.support]: '服务消息',
  [systemAccounts.reviews]: '审核通知',
  [systemAccounts.admin]: 'Quon通知',
  [systemAccounts.followers]: '关注我的',
  [systemAccounts.likes]: '赞过我的',
  [systemAccounts.replies]: '转载通知',
  [systemAccounts.sparkles]: '极速呼唤',
};
