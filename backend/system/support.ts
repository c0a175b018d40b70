import { systemAccounts } from '@/api/client/systemAccounts';
import { HOUR } from '../clock';
import type { Language } from '../formatting';
import type { Collection } from '../storage/store';
import type { WithMessenger } from '../stores';

interface SupportChat {
  greetedAt: number;
  /** Whether a support agent has taken over the chat. Automatic answers are then off. */
  takenOver: boolean;
}

const answers: { question: RegExp; zh: string; en: string }[] = [
  {
    question: /会员|vip|member/i,
    zh: '会员权益和续费都在“我的 - 会员中心”里，到期后不会自动扣款。',
    en: 'You’ll find your membership and its perks under Me - VIP Center. You won’t be charged when it expires.',
  },
  {
    question: /密码|password|登录|login/i,
    zh: '可以用短信验证码登录，然后在侧边菜单的“账号安全”里修改密码。',
    en: 'Log in with an SMS code, then change the password under Security in the side menu.',
  },
  {
    question: /审核|头像|照片|review|photo|picture/i,
    zh: '照片一般几分钟内审核完，通过后会自动显示给其他人。',
    en: 'Photos are usually reviewed within minutes. Once approved, they’re visible to everyone.',
  },
  {
    question: /举报|骚扰|骗|report|scam|spam/i,
    zh: '请在对方主页右上角选择“举报”，附上截图，我们会优先处理。不要向陌生人转账。',
    en: 'Please report the user from the menu on their profile and attach a screenshot. Never send money to strangers.',
  },
  {
    question: /注销|删除账号|delete|close my account/i,
    zh: '在侧边菜单的“账号安全”里可以注销。注销后无法恢复。',
    en: 'You can delete your account under Security in the side menu. This can’t be undone.',
  },
];

const defaultAnswer = {
  zh: '收到，已经转给同事，会在工作时间（9:00-21:00）回复你。',
  en: 'Got it. I’ve passed this on to a colleague, who will reply between 9:00 and 21:00.',
};

const GREETING_INTERVAL_MS = 12 * HOUR;

/** Customer support: greets users, answers common questions, and leaves the rest to human agents. */
export class Support {
  private readonly chats: Collection<SupportChat>;

  constructor(private readonly backend: WithMessenger) {
    this.chats = backend.store.collection('support');
  }

  greet(userId: number): void {
    const chat = this.chatOf(userId);
    if (chat.takenOver || this.backend.now() - chat.greetedAt < GREETING_INTERVAL_MS) return;
    this.chats.put(userId, { ...chat, greetedAt: this.backend.now() });
    this.send(userId, {
      zh: '你好，我是 Quon 客服，请问有什么可以帮你？',
      en: 'Hi, this is Quon Support. How can we help?',
    });
  }

  answer(userId: number, question: string): void {
    if (this.isTakenOver(userId)) return;
    const { zh, en } = answers.find((answer) => answer.question.test(question)) ?? defaultAnswer;
    this.send(userId, { zh, en });
  }

  isTakenOver(userId: number): boolean {
    return this.chatOf(userId).takenOver;
  }

  takeOver(userId: number, takenOver: boolean): void {
    this.chats.put(userId, { ...this.chatOf(userId), takenOver });
  }

  private chatOf(userId: number): SupportChat {
    return this.chats.get(userId) ?? { greetedAt: 0, takenOver: false };
  }

  private send(userId: number, texts: Record<Language, string>): void {
    this.backend.messenger.sendSystemMessage(systemAccounts.support, userId, texts);
  }
}
