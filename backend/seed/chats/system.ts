import type { SystemChannel } from '../../im/systemChannels';
import type { SeedChat } from './SeedChat';

/** From the product itself, by channel. */
export const systemChats: Partial<Record<SystemChannel, SeedChat>> = {
  QUON_PUSH_CALL: {
    minutesAgo: 60 * 24 * 10,
    lines: [
      {
        type: 21,
        operation: {
          image: 'call_start',
          title: '极速呼唤',
          content: '让附近的人马上看到你，1小时内最多可收到上百个回应。',
          buttonDesc: '去看看',
          buttonLink: 'quonapp://setting/spark',
        },
      },
    ],
  },
  QUON_ADMIN: {
    minutesAgo: 60 * 24 * 3,
    lines: [
      '欢迎来到 Quon！完善资料、通过真人认证，更容易被附近的人看到。<uri=quonapp://setting/edit>去完善资料</uri>',
      '安全提醒：不要向陌生人转账，也不要透露验证码。遇到可疑的人，请在对方主页选择“举报”。',
    ],
  },
  'quon-43': { minutesAgo: 60 * 24 * 3 + 30, lines: ['你的头像已通过审核'] },
  'quon-30': {
    minutesAgo: 60 * 24 * 6,
    lines: [
      '> 你好，换了新手机，旧照片还在吗？',
      '在的，登录后会自动同步。还有什么可以帮你？',
      '> 没有了，谢谢',
    ],
  },
};
