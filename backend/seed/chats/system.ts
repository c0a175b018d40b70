/*
 * Holds the chats between a demo account and the product's own accounts. `seedChats` writes all of
 * them for each demo account and uses the key of an entry as the partner. `inBoth` keeps the
 * Chinese version at the top level of a message and puts the English one under `english`. No chat
 * here sets `unread`, so all of them start as read.
 */
import { type SystemAccount, systemAccounts } from '@/api/client/systemAccounts';
import { OperationContent } from '@/im/contents';
import { textContent as text } from '../../im/textContent';
import { inBoth } from './contents';
import { mine, type SeedChat, theirs } from './SeedChat';

/**
 * Converts days for `minutesAgo`: 3 days are 4320 minutes, and the chat with 30 more ends half an
 * hour earlier.
 */
const MINUTES_PER_DAY = 60 * 24;

/**
 * Makes the card in one language. `inBoth` joins two of them, and the image and link are fixed
 * here so that both languages share them.
 */
const sparkle = (title: string, content: string, buttonDesc: string) => ({
  type: OperationContent.type,
  operation: { image: 'call_start', title, content, buttonDesc, buttonLink: 'quonapp://setting/spark' },
});

/** Chats with the product's own accounts, by channel. */
export const systemChats: Partial<Record<SystemAccount, SeedChat>> = {
  [systemAccounts.sparkles]: {
    minutesAgo: 10 * MINUTES_PER_DAY,
    messages: [
      theirs(
        inBoth(
          sparkle('极速呼唤', '让大家马上看到你。', '去看看'),
          sparkle('Sparkle', 'Get seen by everyone right away.', 'Take a look'),
        ),
      ),
    ],
  },
  [systemAccounts.admin]: {
    minutesAgo: 3 * MINUTES_PER_DAY,
    messages: [
      theirs(
        inBoth(
          text(
            '欢迎来到 Quon！完善资料、通过人脸认证，更容易被附近的人看到。<uri=quonapp://setting/edit>去完善资料</uri>',
          ),
          text(
            'Welcome to Quon! Complete your profile and verify your face to get noticed sooner. <uri=quonapp://setting/edit>Start now</uri>',
          ),
        ),
      ),
      theirs(
        inBoth(
          text('安全提醒：不要向陌生人转账，也不要透露验证码。遇到可疑的人，请在对方主页选择“举报”。'),
          text(
            'Stay safe: never send money or codes to strangers. Report anyone suspicious from the menu on their profile.',
          ),
        ),
      ),
    ],
  },
  [systemAccounts.reviews]: {
    minutesAgo: 3 * MINUTES_PER_DAY + 30,
    messages: [theirs(inBoth(text('你的头像已通过审核'), text('Your avatar has been approved')))],
  },
  [systemAccounts.support]: {
    minutesAgo: 6 * MINUTES_PER_DAY,
    messages: [
      mine(
        inBoth(
          text('你好，换了新手机，旧照片还在吗？'),
          text('Hi, I have a new phone. Are my old photos still there?'),
        ),
      ),
      theirs(
        inBoth(
          text('在的，登录后会自动同步。还有什么可以帮你？'),
          text('Yes, they’ll sync automatically once you log in. Anything else?'),
        ),
      ),
      mine(inBoth(text('没有了，谢谢'), text('No, that’s all. Thank you!'))),
    ],
  },
};
